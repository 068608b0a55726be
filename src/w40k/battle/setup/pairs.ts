import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { memoByRecord } from '@/w40k/lists/memo'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import type { UnitRef } from '../records'
import {
  doublesMusterIssues,
  type MusterIssue,
  teamWarlordOptions,
  type WarlordOption,
} from '../rules/formats/teamMuster'
import { teamWarlordOf } from '../rules/rows/cpSources'
import { withNickname } from '../rules/unitLabels'
import type { SetupChoices } from './choices'
import { opponentArmyAtBegin } from './opponent'
import type { Setup } from './setup'

// The two armies of each side in a doubles battle.

/** The player's list as a shared army, which can be paired with another one. */
const armyOfList = memoByRecord((list: NonNullable<Setup['list']>): SharedArmy => rosterToShared(list))
/** The army of an opponent entered by hand. Cached, so that it stays the same object while nothing changes. */
const armyOfOpponent = memoByRecord(opponentArmyAtBegin)
const warlordsIn = memoByRecord((army: SharedArmy) => teamWarlordOptions([army]))

export function armiesOfSide(setup: Setup, side: Side): SharedArmy[] {
  const { choices, list } = setup
  const main = side === 'me' ? list && armyOfList(list) : (choices.opponentArmy ?? armyOfOpponent(setup))
  const partner = side === 'me' ? choices.myPartnerArmy : choices.opponentPartnerArmy
  return [main, choices.doubles ? partner : undefined].flatMap((army) => army ?? [])
}

export const chosenWarlord = ({ choices }: Setup, side: Side): UnitRef | undefined =>
  side === 'me' ? choices.teamWarlord : choices.oppTeamWarlord

/** The units from which a pair can choose its one Warlord. */
export const warlordOptions = (pair: readonly SharedArmy[]): WarlordOption[] =>
  pair.length === 2 ? pair.flatMap(warlordsIn) : []

export const teamWarlord = (pair: readonly SharedArmy[], chosen: UnitRef | undefined): UnitRef | null =>
  teamWarlordOf(
    pair.map(({ units, listId }) => ({ units, list: listId })),
    chosen,
  )

export const isSameUnit = (a: UnitRef | null | undefined, b: UnitRef | null | undefined): boolean =>
  a?.uid === b?.uid && a?.list === b?.list

/** The Warlord's name, with the nickname if it is one of the player's own units. */
export function warlordName(list: Setup['list'], option: WarlordOption): string {
  const own = option.list === list?.id ? list?.units.find(({ uid }) => uid === option.uid) : undefined
  return withNickname(tg(option.name), own ?? option)
}

/** Whose unit it is: "Your army", or the name of the player or of their army. */
export function warlordOwner(pair: readonly SharedArmy[], side: Side, { list }: UnitRef): string {
  const [own] = pair
  if (side === 'me' && list === own?.listId) return tr('Your army')
  const army = pair.find(({ listId }) => listId === list)
  return army?.displayName ?? (army && tg(army.name)) ?? (side === 'me' ? tr('Your partner') : tr('Opponent'))
}

/** The problems that keep the two armies of the player's team from being one legal force. */
export function musterIssues(
  pair: readonly SharedArmy[],
  { teamDisposition, teamWarlord: chosen }: Pick<SetupChoices, 'teamDisposition' | 'teamWarlord'>,
): MusterIssue[] {
  const settled = chosen && isSameUnit(chosen, teamWarlord(pair, chosen))
  return doublesMusterIssues(pair, teamDisposition).filter(({ kind }) => !(kind === 'warlords' && settled))
}
