import { create } from 'zustand'

/** The mail documents on screen, in which text can be selected as in the window's own. */
export const useSelectionDocuments = create<{ readonly documents: readonly Document[] }>()(() => ({ documents: [] }))

/** Returns how to take the document away again. */
export function registerSelectionDocument(document: Document): () => void {
  useSelectionDocuments.setState(({ documents }) => ({ documents: [...documents, document] }))
  return () =>
    useSelectionDocuments.setState(({ documents }) => ({ documents: documents.filter((each) => each !== document) }))
}
