/** Whether a text is marked. To read it the browser lays out the page, so that waits until there is something to read. */
export default function isSelectionValid(): boolean {
  const selection = getSelection()
  return selection?.isCollapsed === false && String(selection).trim() !== ''
}
