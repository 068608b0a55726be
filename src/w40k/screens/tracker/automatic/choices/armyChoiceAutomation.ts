import type { Side } from '@/battle/sides'
import type { OfferedChoice } from '@/w40k/battle/engine/choices'
import { isSameOwner } from '@/w40k/battle/rules/choices/armyChoicePicks'
import { keyOfDueChoice } from '@/w40k/battle/rules/choices/offeredChoices'
import type { TrackerAutomation, TrackerFlowInputs, TrackerFlowState } from '../flow/flow'
import { hasSteppedBack, isCurrentRoundViewed } from './steps'

// Asks players for the choices that their army's rules offer: a doctrine, a blessing, a vow.

interface ArmyChoiceRef {
  rule: string
  side: Side
  owner?: string
}

export const toArmyChoiceRef = ({ choice, side, owner }: OfferedChoice): ArmyChoiceRef => ({
  rule: choice.rule,
  side,
  ...(owner !== undefined && { owner }),
})

export const findOfferedChoice = (offered: readonly OfferedChoice[], { rule, side, owner }: ArmyChoiceRef) =>
  offered.find(
    (entry) => entry.choice.rule === rule && entry.side === side && isSameOwner(entry.owner, owner),
  )

/** The first choice that is due and hasn't been asked for yet. */
function dueChoice({ askedChoices }: TrackerFlowState, now: TrackerFlowInputs) {
  if (!isCurrentRoundViewed(now)) return undefined
  for (const offered of now.engine.offeredChoices) {
    const window = keyOfDueChoice(now.session, offered)
    if (window !== undefined && !askedChoices.includes(window)) return { window, offered }
  }
  return undefined
}

/**
 * Whether the tracker still has to ask for a choice that an army's rules offer. It does so before it asks which cards
 * the player has drawn from a physical deck.
 */
export const isArmyChoiceDue = (flow: TrackerFlowState, now: TrackerFlowInputs): boolean =>
  dueChoice(flow, now) !== undefined

export const armyChoiceAutomation: TrackerAutomation = {
  moved(flow, now, before) {
    const next = hasSteppedBack(now, before) ? { ...flow, askedChoices: [] } : flow
    const { sheet } = next
    if (sheet?.kind !== 'armyChoice') return next
    const offered = findOfferedChoice(now.engine.offeredChoices, sheet)
    return offered && !offered.isElsewhere ? next : { ...next, sheet: null }
  },
  due(flow, now) {
    const due = dueChoice(flow, now)
    if (!due) return null
    const { window, offered } = due
    return {
      sheet: { kind: 'armyChoice', ...toArmyChoiceRef(offered), required: true },
      flow: { askedChoices: [...flow.askedChoices, window] },
      atOnce: true,
    }
  },
}
