import { withFields } from '@/basics/fields'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { DISPOSITIONS, type Disposition, offeredDispositions } from '@/w40k/data/missions'
import type { Detachment } from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { DetachmentPicking } from '@/w40k/lists/editions/records'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { type CombatPatrol, offeredDetachments, patrolsFor } from '@/w40k/lists/formats/patrols'
import { defaultDp } from '@/w40k/lists/loadout/points'
import { editionRules } from '@/w40k/lists/playRules'
import { patrolSharedArmy } from '@/w40k/sharing/patrolArmy'
import type { SetupChoices } from './choices'
import { playedGameType, playRulesOfSetup, type Setup } from './setup'

type ListAndChoices = Pick<Setup, 'choices' | 'list'>

// Works out the opponent's army for the battle, from an army that was received or from details entered by hand.

export const opponentDetachments = ({ opponentDetachments: chosen, opponentArmy }: SetupChoices): string[] =>
  chosen.length ? chosen : (opponentArmy?.detachments ?? [])

export const opponentDisposition = (choices: SetupChoices): string | undefined =>
  choices.opponentDisposition ||
  choices.opponentArmy?.disposition ||
  (choices.doubles && choices.opponentPartnerArmy?.disposition) ||
  undefined

/** The dispositions that the opponent can play, their partner's included, in the order of the rules. */
export function opponentDispositionChoices(setup: ListAndChoices): Disposition[] {
  const { choices } = setup
  const offered: string[] = offeredDispositions(detachmentsOf(setup), choices.opponentDetachments)
  const partners = choices.doubles && choices.opponentPartnerArmy?.disposition
  return DISPOSITIONS.filter((name) => offered.includes(name) || name === partners)
}

/** The Combat Patrol box that the opponent plays: their army's, the picked one, or the first of their faction. */
export function opponentPatrolBox(setup: Setup): CombatPatrol | undefined {
  const { opponentArmy, opponentFactionId, patrols } = setup.choices
  const boxes = opponentPatrolBoxes(setup)
  const id = opponentArmy ? opponentArmy.patrolId : patrols?.opponent
  return boxes.find((box) => box.id === id) ?? (opponentFactionId ? boxes[0] : undefined)
}

export const opponentPatrolBoxes = (setup: Setup): CombatPatrol[] =>
  playedGameType(setup) === 'combat-patrol' && setup.choices.opponentFactionId
    ? patrolsFor(PATROL.edition, setup.choices.opponentFactionId)
    : []

/** The opponent's army with which the battle begins. */
export function opponentArmyAtBegin(setup: Setup): SharedArmy | undefined {
  const { choices, list } = setup
  const { opponentArmy, opponentFactionId: faction, opponentBattleReady: battleReady } = choices
  const displayName = choices.opponentName.trim() || undefined
  const detachments = opponentDetachments(choices)
  const disposition = opponentDisposition(choices)

  if (opponentArmy) {
    // A linked opponent's name comes from their phone.
    const typed = choices.linkedCode ? {} : { displayName, battleReady }
    return withFields(opponentArmy, { detachments, disposition, ...typed })
  }
  const box = opponentPatrolBox(setup)
  if (box) return { ...patrolSharedArmy(box, displayName), name: displayName ?? tg(box.name), battleReady }
  if (!faction) return undefined
  const factionName = Factions[faction]?.name
  return withFields<SharedArmy>({
    app: 'quorvel',
    v: 1,
    name: displayName ?? factionName ?? tr('Opponent'),
    faction,
    factionName: factionName ?? faction,
    edition: rosterEdition(list),
    points: 0,
    limit: 0,
    detachments,
    disposition,
    battleReady,
    units: [],
  })
}

/**
 * An army from a different edition than the player's list. Armies entered by hand have no units and fit any edition.
 */
export function armyOfOtherEdition({ choices, list }: ListAndChoices): SharedArmy | undefined {
  const { doubles, opponentArmy, opponentPartnerArmy, myPartnerArmy } = choices
  const others = doubles ? [opponentArmy, opponentPartnerArmy, myPartnerArmy] : [opponentArmy]
  return others.find((army) => list && army?.units.length && rosterEdition(army) !== rosterEdition(list))
}

// ---- Choosing the opponent's detachments ----

export interface DetachmentOffer {
  detachment: Detachment
  chosen: boolean
  /** Can't be chosen, because it costs more than the Detachment Points that are left. */
  locked: boolean
}

/** The detachments of the opponent's faction, in the edition of the player's list. */
const detachmentsOf = ({ choices: { opponentFactionId }, list }: ListAndChoices): Detachment[] =>
  opponentFactionId ? offeredDetachments(getFactionData(rosterEdition(list), opponentFactionId), {}) : []

/**
 * The opponent's chosen detachments, without those that don't exist in the edition of the player's list. The player may
 * have switched to a list of another edition after choosing them.
 */
export function detachmentsOfEdition(setup: ListAndChoices): string[] {
  const { opponentDetachments: chosen } = setup.choices
  const offered = new Set(detachmentsOf(setup).map(({ name }) => name))
  // Keep the chosen detachments if none are offered: the edition's game data may not have loaded yet.
  if (!offered.size) return chosen
  const known = chosen.filter((name) => offered.has(name))
  return editionRules(rosterEdition(setup.list)).detachments.single ? known.slice(0, 1) : known
}

/** The detachments to choose from, and the Detachment Points used. The first detachment may cost any number. */
export function opponentDetachmentOffers(setup: Setup): { offers: DetachmentOffer[]; used: number } {
  const { opponentDetachments: names, pointsLimit } = setup.choices
  const offered = detachmentsOf(setup)
  const used = offered.filter(({ name }) => names.includes(name)).reduce((sum, { dp = 0 }) => sum + dp, 0)
  const counts = !playRulesOfSetup(setup).detachments.single && names.length > 0
  const offers = offered.map((detachment) => {
    const chosen = names.includes(detachment.name)
    const tooDear = used + (detachment.dp ?? 0) > defaultDp(pointsLimit)
    return { detachment, chosen, locked: counts && !chosen && tooDear }
  })
  return { offers, used }
}

/** If an army can have only one detachment, the new one replaces the old one. */
export function withDetachmentToggled(
  chosen: readonly string[],
  name: string,
  { single }: DetachmentPicking,
): string[] {
  if (chosen.includes(name)) return chosen.filter((other) => other !== name)
  return single ? [name] : [...chosen, name]
}

export const toggledOpponentDetachments = (setup: Setup, name: string): string[] =>
  withDetachmentToggled(setup.choices.opponentDetachments, name, playRulesOfSetup(setup).detachments)
