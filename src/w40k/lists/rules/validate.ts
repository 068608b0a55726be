import { kotcIssues } from '../formats/kotcIssues'
import { patrolCarrierIssues, patrolIssues } from '../formats/patrolIssues'
import { isPatrol } from '../formats/patrolLists'
import { memoByRecord } from '../memo'
import type { Roster, ValidationIssue } from '../records'
import { alliedIssues, borrowedUnitCapIssues, summonedIssues } from './allies/allyIssues'
import { detachmentAllyIssues } from './allies/allyRuleIssues'
import { attachmentIssues } from './attachment/attachmentIssues'
import { armyRuleBanIssues, detachmentBanIssues } from './banIssues'
import { bookChangedIssues, goneUnitIssues } from './bookChangeIssues'
import { enhancementIssues, missingPaidAbilityIssues } from './cards/cardIssues'
import { copyLimitIssues, datasheetLimitIssues } from './copyLimitIssues'
import { detachmentIssues } from './detachmentIssues'
import { changedUnitSizeIssues, pickOverflowIssues, rangedCapIssues, tierMakeupIssues } from './loadoutIssues'
import { chapterIssues, isOpenPlay, openPlayIssues } from './openPlay'
import { pointsIssues, unpublishedPointsIssues } from './pointsIssues'
import { crucibleIssues, legendsIssues, mixedCodexIssues } from './printingIssues'
import { splitIssues } from './splitTexts'
import { warlordIssues } from './warlordIssues'

/** The checks of a list, in the order in which their issues are shown. */
const CHECKS: readonly ((roster: Roster) => ValidationIssue[])[] = [
  pointsIssues,
  detachmentIssues,
  warlordIssues,
  datasheetLimitIssues,
  enhancementIssues,
  missingPaidAbilityIssues,
  unpublishedPointsIssues,
  copyLimitIssues,
  attachmentIssues,
  alliedIssues,
  summonedIssues,
  detachmentAllyIssues,
  detachmentBanIssues,
  armyRuleBanIssues,
  chapterIssues,
  borrowedUnitCapIssues,
  goneUnitIssues,
  (roster) => bookChangedIssues(roster),
  changedUnitSizeIssues,
  tierMakeupIssues,
  rangedCapIssues,
  pickOverflowIssues,
  splitIssues,
  mixedCodexIssues,
  crucibleIssues,
  (roster) => kotcIssues(roster),
  legendsIssues,
]

/** All findings of a list, in a fixed order; the same finding always has the same id. */
export const validateRoster: (roster: Roster) => readonly ValidationIssue[] = memoByRecord(
  (roster: Roster) => {
    if (isPatrol(roster)) return [...patrolIssues(roster), ...patrolCarrierIssues(roster)]
    const issues = CHECKS.flatMap((check) => check(roster))
    return isOpenPlay(roster) ? openPlayIssues(issues) : issues
  },
)

export const rosterBlockers = (roster: Roster): ValidationIssue[] =>
  validateRoster(roster).filter((issue) => issue.severity === 'error')
