import { memoize } from '@/basics/memoize'
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import type { TurnKind } from '@/datasheets/turns'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { PhaseId, PhaseWindow } from '@/w40k/data/phases'
import type { Stratagem } from '@/w40k/data/records'
import { stratagemWindows } from '@/w40k/data/stratagems'
import type { BattlePosition } from '../../records'
import { phaseLabel } from './phaseTexts'
import { STRATAGEM_LIMIT_KINDS, STRATAGEM_LIMITS, type StratagemLimit } from './stratagemLimits'
import { blockingLimit } from './stratagemUses'

// Whether a stratagem can be used at a moment of the battle, and if not, why.

export interface StratagemRules {
  phase: PhaseId | null
  turn: TurnKind
  windows: readonly PhaseWindow[]
  limit: StratagemLimit
  /** The first battle round in which the stratagem can be used. */
  fromRound: number
}

// ---- What the stratagem's texts say ----

const QUOTED = /["'‘(][^"'‘’()]*["'’)]/g
const OF_TARGETS =
  /\b(?:target(?:ed|s)?|picked)\b|\bsame(?:\s+\S+){0,3}\s+(?:units?|models?|characters?)\b|\bused on (?:it|them)\b|\bfor each (?:unit|model)\b|use this stratagem on/i
const NOT_AT_FIRST =
  /\b(?:cannot|can't|may not)\s(?:be\s)?(?:use|used|uses)\b(?:\sthis stratagem)?\s(?:during|in)\sthe\sfirst\sbattle\sround(,? nor during the second)?/i
const FROM_LATER = /\bfrom the (second|third) battle round on/i

/** The limit on the stratagem itself, not on how often it can be used on one unit. */
function limitIn(text: string): StratagemLimit {
  const clauses = text
    // Removes apostrophes as in "opponent's", which don't open a quotation.
    .replace(/(\w)['’](?=\w)/g, '$1')
    .replace(QUOTED, (piece) => (/once per/i.test(piece) ? ' ' : piece))
    .replace(/([.;])\s+|, and /g, '$1\n')
    .split('\n')
  const own = clauses.filter((clause) => !OF_TARGETS.test(clause)).join(' ')
  return STRATAGEM_LIMIT_KINDS.find((limit) => STRATAGEM_LIMITS[limit].printed?.test(own)) ?? 'phase'
}

function firstRoundIn(when: string, texts: string): number {
  const [, from] = FROM_LATER.exec(when) ?? []
  if (from) return from.toLowerCase() === 'third' ? 3 : 2
  const [barred, second] = NOT_AT_FIRST.exec(`${when} ${texts}`) ?? []
  return barred ? (second ? 3 : 2) : 1
}

export const stratagemRules = memoize((stratagem: Stratagem): StratagemRules => {
  const { when, target, effect, restrictions, turn = 'either' } = stratagem
  const windows = stratagemWindows(stratagem)
  const texts = [target, effect, restrictions].filter(Boolean).join(' ')
  return {
    phase: windows[0].phase,
    turn,
    windows,
    limit: limitIn(texts),
    fromRound: firstRoundIn(when ?? '', texts),
  }
})

// ---- Whether the stratagem can be used now ----

export interface StratagemContext extends BattlePosition {
  /** The side that would use the stratagem; "me" if absent. */
  side?: Side
  cp: number
  /** The limits that earlier uses of the stratagem have reached. */
  reached: ReadonlySet<StratagemLimit>
  /** The stratagem that was already used on the unit in this phase. */
  unitTaken?: string
}

export type StratagemBlockReason = 'round' | `used-${StratagemLimit}` | 'unit' | 'cp' | 'turn' | 'phase'

export interface StratagemVerdict {
  usable: boolean
  block?: StratagemBlockReason
  /** Text of the button. */
  label: string
  detail?: string
  /** The stratagem is used in the other player's turn. */
  reactive: boolean
}

type Finding = Omit<StratagemVerdict, 'usable' | 'reactive'>

const blocked = (block: StratagemBlockReason, label: string, detail?: string): Finding => ({
  block,
  label,
  ...(detail !== undefined && { detail }),
})

/** Why the stratagem can't be used although it is the right phase and turn. */
function blockInWindow({ cost }: Stratagem, limit: StratagemLimit, now: StratagemContext) {
  const spent = blockingLimit(now.reached, limit)
  if (spent) {
    const { label, why } = STRATAGEM_LIMITS[spent]
    return blocked(`used-${spent}`, tr(label), tr(why))
  }
  if (now.unitTaken)
    return blocked(
      'unit',
      tr('UNIT LIMIT'),
      tr('{unitTaken} already used on this unit this phase.', { unitTaken: tg(now.unitTaken) }),
    )
  return now.cp < cost ? blocked('cp', tr('NEED {cost} CP', { cost })) : undefined
}

function find(stratagem: Stratagem, now: StratagemContext, open: PhaseWindow | undefined): Finding {
  const { windows, limit, fromRound } = stratagemRules(stratagem)
  if (now.round < fromRound)
    return blocked(
      'round',
      tr('NOT ROUND {round}', { round: now.round }),
      fromRound > 2
        ? tr('Cannot be used during the first two battle rounds.')
        : tr('Cannot be used during the first battle round.'),
    )
  if (open) {
    const { cost, when } = stratagem
    const usable = { label: tr('SPEND {cost} CP', { cost }), detail: tg(when ?? '') }
    return blockInWindow(stratagem, limit, now) ?? usable
  }
  const inPhase = windows.find((window) => fitsPhase(window, now))
  if (inPhase)
    return blocked('turn', inPhase.turn === 'your' ? tr('YOUR TURN ONLY') : tr("OPPONENT'S TURN ONLY"))
  const phases = new Set(windows.flatMap(({ phase }) => (phase ? [phaseLabel(phase).toUpperCase()] : [])))
  return blocked('phase', tr('{join} ONLY', { join: [...phases].join(' / ') }))
}

const fitsPhase = ({ phase }: PhaseWindow, now: BattlePosition) => phase === null || phase === now.phase

export function stratagemAvailability(stratagem: Stratagem, now: StratagemContext): StratagemVerdict {
  const { windows, turn } = stratagemRules(stratagem)
  const inTurn = now.activeTurn === (now.side ?? 'me')
  const open = windows.find(
    (window) => fitsPhase(window, now) && (window.turn === 'either' || (window.turn === 'your') === inTurn),
  )
  const windowTurn = open && open.turn !== 'either' ? open.turn : turn
  const finding = find(stratagem, now, open)
  return {
    usable: finding.block === undefined,
    ...finding,
    reactive: now.side ? !inTurn : windowTurn === 'opponent',
  }
}

/**
 * The sides that may use the core stratagem in this turn. In a linked battle, the only entry is undefined, which stands
 * for the phone's own player.
 */
export function coreStratagemSeats(
  stratagem: Stratagem,
  linked: boolean,
  sideInTurn: Side,
): (Side | undefined)[] {
  if (linked) return [undefined]
  const turns = stratagemRules(stratagem).windows.map((window) => window.turn)
  const seats: Side[] = []
  if (turns.some((turn) => turn !== 'opponent')) seats.push(sideInTurn)
  if (turns.some((turn) => turn !== 'your')) seats.push(flip(sideInTurn))
  return seats
}
