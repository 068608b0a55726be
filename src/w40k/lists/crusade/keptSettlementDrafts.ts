import {
  asRecord,
  asWholeNumber,
  type FieldChecksOf,
  isText,
  type UnknownRecord,
  type ValueCheck,
} from '@/basics/readers'
import { isOneOf, repairedEntries } from '@/basics/repaired'
import { pref } from '@/prefs/pref'
import { readObject } from '@/prefs/readers'
import type { Roster } from '../records'
import {
  DEVOURING_RP,
  type OutOfActionAnswer,
  type SettleDraft,
  type SettleDraftUnit,
  setDraftUnit,
} from './battleSettlementDraft'

/** The player's entries for battles that aren't settled yet, kept when the sheet or the app is closed. */
const begun = pref({ key: 'crusadeSettlements', first: {}, read: readObject, synced: false })

export const keepBattleSettlementDraft = (draft: SettleDraft): void =>
  begun.set((drafts) => ({ ...drafts, [draft.battleId]: draft }))

export const forgetBattleSettlementDraft = (battleId: string): void =>
  begun.set(({ [battleId]: _, ...others }) => others)

type Entered = Pick<SettleDraftUnit, 'destroyed' | 'kills' | 'bonusXp' | 'marked'> & OutOfActionAnswer

const isFlag = isOneOf(true, false)
const isCount: ValueCheck = (value) => asWholeNumber(value) !== undefined

const ENTERED: FieldChecksOf<Entered> = {
  destroyed: isFlag,
  kills: isCount,
  bonusXp: isCount,
  marked: isFlag,
  roll: isCount,
  choice: isOneOf('blow', 'scar'),
  honourId: isText,
  scar: isText,
}

const enteredOf = (unit: UnknownRecord): Partial<Entered> =>
  Object.fromEntries(
    Object.entries<ValueCheck>(ENTERED).flatMap(([field, is]) =>
      is(unit[field]) ? [[field, unit[field]]] : [],
    ),
  )

/** The new draft, filled in with what was entered before. The units' cards and the battle may have changed since. */
export function restoredSettleDraft(draft: SettleDraft, force: Roster): SettleDraft {
  const { units, devouring } = asRecord(begun.get()[draft.battleId]) ?? {}
  const isKnown = Object.hasOwn(DEVOURING_RP, String(devouring))
  const before = new Map(repairedEntries(units, 'uid', (unit) => unit).map((unit) => [unit.uid, unit]))
  return draft.units.reduce(
    (next, { uid, fell }) => {
      const unit = before.get(uid)
      if (!unit) return next
      const isCorrected = unit.fell !== fell
      return setDraftUnit(next, force, uid, { ...enteredOf(unit), ...(isCorrected && { destroyed: fell }) })
    },
    isKnown ? { ...draft, devouring: devouring as SettleDraft['devouring'] } : draft,
  )
}
