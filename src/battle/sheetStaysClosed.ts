interface Sheet {
  visible: boolean
}

/** For `memo`: a closed sheet doesn't re-render as the battle goes on. */
export const sheetStaysClosed = (before: Sheet, now: Sheet): boolean => !before.visible && !now.visible
