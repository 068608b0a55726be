import type { Side } from '@/battle/sides'
import { type PhraseValue, phrase, sayValueEnglish } from '@/i18n/phrase'
import { Factions } from '@/theme/factionThemes'
import type { PlayRules } from '@/w40k/lists/editions/records'
import { KOTC } from '@/w40k/lists/formats/kotc'
import type { LiveSetup } from '../link/messages'
import { myDisposition } from '../setup/missions'
import { opponentDetachments, opponentDisposition } from '../setup/opponent'
import { playRulesOfSetup, type Setup } from '../setup/setup'
import type { SummaryRow } from './messages'

// Summarises a battle for the player who has to confirm it, as phrases that each phone shows in its own language.

const game = (name: string): PhraseValue => ({ tg: name })
const joined = (values: readonly PhraseValue[], join: string): PhraseValue => ({ list: [...values], join })

const row = (label: PhraseValue, value: PhraseValue): SummaryRow => ({
  label: sayValueEnglish(label),
  value: sayValueEnglish(value),
  said: { label, value },
})

const nameOr = (name: string | undefined, otherwise: PhraseValue): PhraseValue => name?.trim() || otherwise

/** Names of a side's players, such as "Ana" or "Ana & Bo". */
const sideOf = (names: readonly PhraseValue[]): PhraseValue =>
  names.length > 1 ? joined([joined(names.slice(0, -1), ', '), names.at(-1)!], ' & ') : names[0]!

const armyLine = (faction = '', detachments: readonly string[] = [], disposition = ''): PhraseValue =>
  joined(
    [
      ...(faction ? [game(faction)] : []),
      ...(detachments.length ? [joined(detachments.map(game), ' / ')] : []),
      ...(disposition ? [game(disposition)] : []),
    ],
    ' · ',
  )

function gameLine(proposed: LiveSetup, { missionCards }: PlayRules): PhraseValue {
  const { gameType, pointsLimit, doubles, mode, manualDraws } = proposed
  if (gameType === 'combat-patrol') return phrase('Combat Patrol · 1v1')
  const players = doubles ? phrase('Doubles 2v2') : phrase('1v1')
  if (!missionCards) return joined([phrase('{num} pts', { num: pointsLimit }), players], ' · ')
  const line = phrase('{pointsLimit} pts · {v} · {v2}{v3}', {
    pointsLimit,
    v: players,
    v2: mode === 'fixed' ? phrase('Fixed') : phrase('Tactical'),
    v3: manualDraws ? phrase(' · real cards') : '',
  })
  return gameType ? joined([{ key: KOTC.name }, line], ' · ') : line
}

interface Names {
  me: PhraseValue
  opponent: PhraseValue
}

function gameRows(setup: LiveSetup, names: Names): SummaryRow[] {
  const { twist, gameType, kotcTable, terrainLayout } = setup
  const isKotc = gameType === 'kotc'
  const named = (side: Side) => names[side]
  return [
    row(phrase('Defender'), named(setup.defender)),
    row(phrase('First turn'), named(setup.firstTurn)),
    ...(twist || isKotc ? [row(phrase('Twist'), twist ? game(twist) : phrase('No Twist'))] : []),
    ...(isKotc
      ? [row(phrase('Battlefield'), kotcTable === 'other' ? phrase('Other table') : phrase('Colosseum'))]
      : []),
    ...(terrainLayout && (!isKotc || kotcTable === 'other')
      ? [row(phrase('Terrain layout'), terrainLayout)]
      : []),
  ]
}

/** Summary of a battle that this phone proposes, to be read on the other one. */
export function proposalSummary(setup: Setup, proposed: LiveSetup): SummaryRow[] {
  const { choices, list, myName } = setup
  const { opponentArmy, opponentFactionId, myPartnerArmy, opponentPartnerArmy } = choices
  const me = nameOr(myName || list?.name, phrase('Your opponent'))
  const opponent = nameOr(
    choices.opponentName.trim() || opponentArmy?.displayName || opponentArmy?.name,
    phrase('Opponent'),
  )
  const partnerOf = (army: typeof myPartnerArmy) =>
    proposed.doubles && army
      ? [
          {
            name: nameOr(army.displayName || army.name, phrase('Partner')),
            line: armyLine(army.factionName, army.detachments, army.disposition),
          },
        ]
      : []
  const mine = [
    { name: me, line: armyLine(list?.factionName, list?.detachmentNames, myDisposition(setup)) },
    ...partnerOf(myPartnerArmy),
  ]
  const theirs = [
    {
      name: opponent,
      line: armyLine(
        Factions[opponentFactionId]?.name,
        opponentDetachments(choices),
        opponentDisposition(choices),
      ),
    },
    ...partnerOf(opponentPartnerArmy),
  ]
  return [
    row(phrase('Game'), gameLine(proposed, playRulesOfSetup(setup))),
    ...[...mine, ...theirs].map(({ name, line }) => row(name, line)),
    ...gameRows(proposed, {
      me: sideOf(mine.map(({ name }) => name)),
      opponent: sideOf(theirs.map(({ name }) => name)),
    }),
  ]
}

/** Summary of a battle that another player has already begun. */
export const lateJoinSummary = (setup: Setup, theirs: LiveSetup, who: string): SummaryRow[] => [
  row(
    phrase('Already under way'),
    phrase('{who} began without you. Confirm to join at the table’s position.', { who }),
  ),
  row(phrase('Game'), gameLine(theirs, playRulesOfSetup(setup))),
  ...gameRows(theirs, { me: who, opponent: phrase('You') }),
]
