export interface DroppedFiles {
  readonly files: readonly File[]
  readonly folders: number
}

export function carriesFiles(data: DataTransfer | null): boolean {
  return data?.types.includes('Files') ?? false
}

/** Copied text may bring a picture of itself along; that is still text. */
export function isFilePaste(data: DataTransfer | null): boolean {
  return data !== null && data.files.length > 0 && !data.types.includes('text/plain')
}

/** Must run inside the drop event: what it carries is gone afterwards. */
export function filesFromDrop(data: DataTransfer): DroppedFiles {
  const items = Array.from(data.items).filter(({ kind }) => kind === 'file')
  const isFolder = (item: DataTransferItem) => item.webkitGetAsEntry()?.isDirectory ?? false
  const folders = items.filter(isFolder).length
  const files = items.flatMap((item) => (isFolder(item) ? [] : (item.getAsFile() ?? [])))
  return files.length + folders > 0 ? { files, folders } : { files: Array.from(data.files), folders: 0 }
}
