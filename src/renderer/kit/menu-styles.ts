/** The frosted panel of every menu. */
export const menuPanel =
  'no-drag z-50 overflow-y-auto rounded-[14px] border-[0.5px] border-line bg-menu p-1.5 shadow-float outline-none backdrop-blur-[28px] data-[state=open]:animate-menu-in'

export const menuRow =
  'group flex min-h-8 w-full cursor-default select-none items-center gap-2 rounded-[9px] py-1 pr-2 text-sm outline-none data-[disabled]:text-faint data-[highlighted]:bg-fill-strong data-[state=open]:bg-fill-strong'

export const menuSeparator = 'mx-2 my-1 h-px bg-line'

const ROW_PADDING_PX = 8
const INDENT_PX = 16

/** Deeper folders stand further in. */
export function rowIndent(indent: number): { readonly paddingLeft: number } {
  return { paddingLeft: ROW_PADDING_PX + INDENT_PX * indent }
}
