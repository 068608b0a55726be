/*
 * Turns a roster into text that people can read and the app can import again. `encodeRoster` packs
 * the data under one-letter keys, and `rosterText` puts that code below a readable summary.
 * `decodeRoster` goes the other way: it refuses a text without a usable code or with an unknown
 * team, drops entries it can't use, and passes the rest through `readRoster`. A change to the
 * packed shape has to be made in both directions.
 */
import { packCode, unpackCode } from '@/basics/packedCode'
import { asRecord, asText, isName, validEntries } from '@/basics/readers'
import { repairedMap } from '@/basics/repaired'
import { joinWithColon, tr } from '@/i18n/tr'
import { ktTeamRules, unpickedOptions } from '../data/rules'
import { ktOperative, ktTeam } from '../data/teams'
import { loadoutOf } from './loadout'
import type { KTPicks, KTRoster, KTRosterOp } from './records'
import { equipmentMax } from './roster'
import { readRoster } from './savedRosters'

const MAGIC = 'QVKT1'

/** Refuse codes with more operatives: no real roster has this many, and reading them would keep the phone busy. */
const MAX_OPERATIVES = 100
/**
 * Applies to picked options, equipment and rule choices. Operative names are not checked against
 * it.
 */
const LONGEST_NAME = 120

/**
 * Read back by position in `decodeRoster`, so the order is part of the format. Null keeps the
 * place of a missing name or missing picks.
 */
type SharedOp = [opId: string, name: string | null, picks: KTPicks | null]

const filled = (map: object | undefined): boolean => Object.keys(map ?? {}).length > 0

const shared = ({ opId, name, picks }: KTRosterOp): SharedOp => [
  opId,
  name || null,
  picks && filled(picks) ? picks : null,
]

/** Packs a roster into a share code, without its notes, games and ids. */
export const encodeRoster = ({ name, teamId, ops, equipment, choices }: KTRoster): string =>
  packCode(MAGIC, {
    v: 1,
    n: name,
    t: teamId,
    o: ops.map(shared),
    e: equipment,
    ...(filled(choices) && { c: choices }),
  })

/**
 * The optional `error` in the second case lets callers test `error === undefined` to reach
 * `roster` and `dropped`.
 */
export type DecodedRoster =
  | { error: string }
  /** `dropped` counts the operatives that the app doesn't know. */
  | { error?: undefined; roster: KTRoster; dropped: number }

/** Reads a new roster from any text that contains a code. */
export function decodeRoster(text: string, newId: (prefix: string) => string, time: string): DecodedRoster {
  const code = asRecord(unpackCode(MAGIC, text))
  if (
    code?.v !== 1 ||
    typeof code.t !== 'string' ||
    !Array.isArray(code.o) ||
    code.o.length > MAX_OPERATIVES
  ) {
    return { error: tr('That is not a Kill Team roster code.') }
  }
  const team = ktTeam(code.t)
  if (!team) return { error: tr('That roster’s kill team is not in this version of the app.') }

  const isShort = (name: unknown) => isName(name, LONGEST_NAME)
  // An entry that is no array destructures to undefined values, finds no operative and is skipped
  // like an unknown id. The name goes on unchecked here; `readRoster` deals with it.
  const ops = code.o.flatMap((entry: unknown) => {
    const [opId, name, picks] = Array.isArray(entry) ? entry : []
    return ktOperative(team, asText(opId))
      ? { uid: newId('op'), opId, name, picks: repairedMap(picks, isShort) }
      : []
  })
  // The operatives must be built first, because the equipment limit is worked out from them.
  // Invalid equipment is filtered out before the cut, so it can't push out valid entries.
  const roster = readRoster({
    id: newId('roster'),
    name: asText(code.n) ?? team.name,
    teamId: team.id,
    ops,
    equipment: validEntries(code.e, isShort).slice(0, equipmentMax({ teamId: team.id, ops })),
    choices: Object.fromEntries(
      Object.entries(repairedMap(code.c, Array.isArray)).map(([rule, names]) => [
        rule,
        validEntries(names, isShort),
      ]),
    ),
    createdAt: time,
    updatedAt: time,
  })
  // With four entries of which two were recognised, `dropped` is 4 - 2 = 2.
  return { roster: roster!, dropped: code.o.length - ops.length }
}

/** The roster as readable text, with its code at the end. */
export function rosterText(roster: KTRoster): string {
  const { name, teamId, ops, equipment, choices } = roster
  const team = ktTeam(teamId)
  const hidden = unpickedOptions(ktTeamRules(teamId), choices)
  // An operative that the data doesn't know gets no line here, but is still in the code at the
  // end.
  const lines = ops.flatMap((each) => {
    const op = ktOperative(team, each.opId)
    if (!op) return []
    const label = each.name && each.name !== op.name ? `${each.name} (${op.name})` : op.name
    const weapons = loadoutOf(op, each.picks, hidden).map((weapon) => weapon.name)
    return weapons.length ? joinWithColon(label, weapons.join(', ')) : label
  })
  return [
    name,
    team?.name ?? teamId,
    '',
    ...lines,
    ...(equipment.length ? ['', joinWithColon(tr('Equipment'), equipment.join(', '))] : []),
    '',
    encodeRoster(roster),
  ].join('\n')
}
