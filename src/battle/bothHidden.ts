interface Sheet {
  visible: boolean
}

/** For `memo`: the battle goes on without drawing a closed sheet anew. */
export const bothHidden = (before: Sheet, now: Sheet): boolean => !before.visible && !now.visible
