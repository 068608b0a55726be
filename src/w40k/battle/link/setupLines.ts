import { flip } from '@/battle/sides'
import { type Phrase, type PhraseValue, phrase, say } from '@/i18n/phrase'
import { Factions } from '@/theme/factionThemes'
import { BATTLE_READY_VP } from '@/w40k/data/missions'
import type { Battle } from '../engine/battle'
import type { LinkOutcome } from '../engine/proposals'
import { SETUP_CHANGED, type SetupChange } from '../engine/setupChange'
import type { BattleSession, SessionPatch } from '../records'
import { manualDrawsFor } from '../rules/cards/secondaryDeck'
import { applySessionPatch } from '../rules/sessionPatch'

// Describes a correction of the setup to the player of the other phone.

interface Both {
  before: BattleSession
  after: BattleSession
  patch: SessionPatch
  change: SetupChange
}

const game = (text: string): PhraseValue => ({ tg: text })
const gameOr = (text: string | undefined, otherwise: Phrase): PhraseValue => (text ? game(text) : otherwise)
const namesOf = (names: readonly string[] = []): PhraseValue =>
  names.length ? { list: names.map(game) } : phrase('none')
const factionOf = (id = ''): PhraseValue => game(Factions[id]?.name ?? id)
const BATTLE_READY = { vp: BATTLE_READY_VP }

function ownList({ patch, change: { list } }: Both): Phrase | undefined {
  if (patch.rosterId !== undefined && list)
    return phrase('Their army is now {name} ({factionName}).', {
      name: list.name,
      factionName: game(list.factionName),
    })
  return patch.myDetachments && phrase('Their detachment is now {d}.', { d: namesOf(patch.myDetachments) })
}

function ownPaint({ patch }: Both): Phrase | undefined {
  if (patch.rosterId !== undefined || patch.myBattleReady === undefined) return undefined
  return patch.myBattleReady
    ? phrase('They are now Battle Ready, +{vp} VP.', BATTLE_READY)
    : phrase('They are no longer Battle Ready, -{vp} VP.', BATTLE_READY)
}

function theirDetachment({ before, patch }: Both): Phrase | undefined {
  const [old, now] = [before.opponentArmy?.detachments ?? [], patch.opponentArmy?.detachments ?? []]
  return patch.opponentArmy && old.join('|') !== now.join('|')
    ? phrase('They have your detachment as {d}.', { d: namesOf(now) })
    : undefined
}

function missions({ after, patch }: Both): Phrase | undefined {
  if (!('primaryMission' in patch)) return undefined
  const named = (name: string | undefined) => gameOr(name, phrase('n/a'))
  return phrase('Primary missions become {v} for you, {v2} for them.', {
    v: named(after.opponentPrimaryMission),
    v2: named(after.primaryMission),
  })
}

function gameType({ before, patch }: Both): Phrase | undefined {
  if (!('gameType' in patch)) return undefined
  const isPatrol = (patch.gameType ?? before.gameType) === 'combat-patrol'
  const name = isPatrol ? phrase('Combat Patrol') : phrase('King of the Colosseum')
  return patch.gameType
    ? phrase('The game becomes {name}.', { name })
    : phrase('The game is no longer {name}.', { name })
}

function table({ patch }: Both): Phrase | undefined {
  if (!('kotcTable' in patch)) return undefined
  return patch.kotcTable
    ? phrase('The battle moves to another table.')
    : phrase('The battle moves to the Colosseum.')
}

function twist({ patch }: Both): Phrase | undefined {
  if (!('twist' in patch)) return undefined
  return patch.twist
    ? phrase('The Twist in play becomes {twist}.', { twist: game(patch.twist) })
    : phrase('The Twist is removed.')
}

function realCards({ before, after }: Both): Phrase | undefined {
  const now = manualDrawsFor(after, 'me')
  if (now === manualDrawsFor(before, 'me')) return undefined
  return now
    ? phrase('They now draw their Secondary Missions from real cards.')
    : phrase('The app now draws their Secondary Missions.')
}

const ifSet = <Name extends keyof SessionPatch>(
  name: Name,
  tell: (value: NonNullable<SessionPatch[Name]>) => Phrase,
) => {
  return ({ patch }: Both): Phrase | undefined => {
    const value = patch[name]
    return value === undefined || value === null ? undefined : tell(value)
  }
}

const unsetOr = (name: string | undefined) => gameOr(name, phrase('unset'))

/** Functions that describe a setup change to the other player, one line each, in the order of the lines. */
const LINES: readonly ((both: Both) => Phrase | undefined)[] = [
  ownList,
  ownPaint,
  ({ patch }) =>
    'myDisposition' in patch
      ? phrase('Their Force Disposition is now {d}.', { d: unsetOr(patch.myDisposition) })
      : undefined,
  ifSet('opponentName', (oppName) => phrase('They have you recorded as “{oppName}”.', { oppName })),
  ifSet('opponentFactionId', (id) => phrase('They have your faction as {fac}.', { fac: factionOf(id) })),
  ({ patch }) =>
    'opponentDisposition' in patch
      ? phrase('They have your Force Disposition as {d}.', { d: unsetOr(patch.opponentDisposition) })
      : undefined,
  theirDetachment,
  missions,
  ifSet('pointsLimit', (pointsLimit) => phrase('The game size becomes {pointsLimit} pts.', { pointsLimit })),
  gameType,
  table,
  twist,
  ifSet('terrainLayout', (terrainLayout) =>
    phrase('The terrain layout becomes variant {terrainLayout}.', { terrainLayout }),
  ),
  ifSet('defender', (side) =>
    phrase('The defender is recorded as {v}.', { v: side === 'me' ? phrase('them') : phrase('you') }),
  ),
  realCards,
  ({ change: { firstTurn } }) =>
    firstTurn &&
    phrase('{v} the first turn.', { v: firstTurn === 'me' ? phrase('They take') : phrase('You take') }),
]

export function setupChangeLines({ session: before }: Battle, change: SetupChange): Phrase[] {
  const { patch } = change
  const both: Both = { before, after: applySessionPatch(before, patch), patch, change }
  const lines = LINES.flatMap((tell) => tell(both) ?? [])
  return lines.length ? lines : [phrase('Some setup details were corrected.')]
}

const GAME_FIELDS = [
  'pointsLimit',
  'gameType',
  'kotcTable',
  'twist',
  'terrainLayout',
  'defender',
  'firstTurn',
] as const

/**
 * Tells the player which settings of the game, such as its size, have changed to match the other phone's; undefined if
 * none has.
 */
export function setupChangeNotice(battle: Battle, next: SessionPatch): LinkOutcome['notice'] {
  const changed = GAME_FIELDS.filter((field) => field in next && next[field] !== battle.session[field])
  if (!changed.length) return undefined
  const { defender, firstTurn, ...patch }: SessionPatch = Object.fromEntries(
    changed.map((field) => [field, next[field]]),
  )
  const lines = setupChangeLines(battle, {
    patch: { ...patch, defender: defender && flip(defender) },
    firstTurn: firstTurn && flip(firstTurn),
  })
  return { title: say(SETUP_CHANGED), message: lines.map(say).join('\n') }
}
