interface Sheet {
  visible: boolean
}

/** For `memo`: a closed sheet doesn't re-render as the battle goes on. */
export const staysHidden = (before: Sheet, now: Sheet): boolean => !before.visible && !now.visible
