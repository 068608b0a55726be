import type { BySide } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { BattleRecord } from '@/w40k/battle/records'
import { factionName, type GameFact, partnerFactionName } from '@/w40k/battle/report/facts'
import type { SharedGameTexts } from '@/w40k/battle/report/sharedGame'
import { battleSizeText } from '@/w40k/battle/rules/formats/gameTypes'

/** Rows such as the game's size, first turn and missions, worded with the names of both sides. */
export function sharedGameFacts(battle: BattleRecord, { own, left, right }: SharedGameTexts): GameFact[] {
  const { defender, firstTurn, primaryMission, opponentPrimaryMission, twist } = battle
  const names: BySide<string> = { me: left, opponent: right }
  const primaryOf = (oppName: string) => tr('{oppName}’s primary', { oppName })
  const mine = own ? tr('Your primary') : primaryOf(left)
  const facts: (GameFact | '' | undefined)[] = [
    { label: tr('Game size'), value: battleSizeText(battle) ?? '' },
    defender && { label: tr('Defender'), value: names[defender], side: defender },
    firstTurn && { label: tr('First turn'), value: names[firstTurn], side: firstTurn },
    {
      label: opponentPrimaryMission ? mine : tr('Primary mission'),
      value: tg(primaryMission),
      side: 'me',
    },
    opponentPrimaryMission && {
      label: primaryOf(right),
      value: tg(opponentPrimaryMission),
      side: 'opponent',
    },
    twist && { label: tr('Twist'), value: tg(twist) },
  ]
  return facts.filter((fact) => !!fact && fact.value !== '') as GameFact[]
}

export interface SharedArmyRow extends GameFact {
  detachments?: readonly string[]
  /** Faction of a partner; sets the colour of the row. */
  factionId?: string
}

/**
 * Rows for the armies of both sides. Only the game's author sees the opponent's name; others see the faction instead.
 */
export function sharedGameArmies(battle: BattleRecord, words: SharedGameTexts): SharedArmyRow[] {
  const { own, author, leftArmy, rightArmy } = words
  const { rosterName, opponentName, myPartnerFactionId, opponentPartnerFactionId } = battle
  const mine = factionName(battle.myFactionId)
  const theirs = factionName(battle.opponentFactionId)
  const named = own ? opponentName : ''
  const rows: SharedArmyRow[] = [
    {
      label: leftArmy,
      value: tg(rosterName) || mine || tr('Not recorded'),
      sub: rosterName ? mine : undefined,
      detachments: battle.myDetachments,
      side: 'me',
    },
    {
      label: rightArmy,
      value: named || theirs || (own ? tr('Opponent') : tr('Not recorded')),
      sub: named ? theirs : undefined,
      detachments: battle.opponentDetachments,
      side: 'opponent',
    },
  ]
  if (!battle.doubles) return rows
  rows.push({ label: tr('Format'), value: tr('Doubles 2v2') })
  const partner = (label: string, factionId: string | undefined) => {
    if (factionId) rows.push({ label, value: partnerFactionName(factionId), factionId })
  }
  partner(
    own ? tr("Your partner's faction") : tr("{v}'s partner's faction", { v: author }),
    myPartnerFactionId,
  )
  partner(tr("Their partner's faction"), opponentPartnerFactionId)
  return rows
}
