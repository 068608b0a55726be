/**
 * Whether text is selected. Reading the text makes the browser lay out the page, so it is only read if there is a
 * selection.
 */
export default function isSelectionValid(): boolean {
  const selection = getSelection()
  return selection?.isCollapsed === false && String(selection).trim() !== ''
}
