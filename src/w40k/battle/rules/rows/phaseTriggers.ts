/*
 * Turns the rules of a faction into rows that say in which phase and in whose turn each can be
 * used. `phaseTriggers` looks up the faction and returns three lookups, for detachments,
 * datasheets and cards; army rules go through `armyRuleTriggers` instead. All of them end in
 * `rowsOf`, which takes the times from `TIMING_CORRECTIONS` or else reads them from the text.
 * Nothing is read until a name is asked for, and `named` then keeps the result. Rules that give
 * command points and are handled through the `CP_ABILITIES` and `CP_ITEMS` tables get no rows.
 */
import { memoize } from '@/basics/memoize'
import { wordsWithoutPunctuation } from '@/basics/names'
import type {
  ArmyRule,
  Datasheet,
  DatasheetAbility,
  Detachment,
  EditionId,
  Faction,
  Stratagem,
} from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { NO_UNIT } from '@/w40k/datasheets/ruleScopes'
import { isWargearAbility, wargearOptionAbilityNames, wargearRuleKey } from '@/w40k/lists/loadout/kitRules'
import { editionRules } from '@/w40k/lists/playRules'
import type { PhaseTrigger } from '../../force'
import { CP_ABILITIES, CP_ITEMS } from './cpAbilities'
import { type RuleTime, ruleTimes } from './ruleTimes'

// Finds out from the texts of a faction's rules in which phases they can be used. Each entry is computed when it is
// first needed.

export const triggerKey = wordsWithoutPunctuation

/**
 * `undefined` means that the name is unknown, while an empty list means that the item is known but
 * has no rows.
 */
interface RowsByName {
  get(name: string): readonly PhaseTrigger[] | undefined
}

/**
 * The three lookups expect different keys: a detachment's name is used as it is, but the names of
 * units and cards have to be normalised first.
 */
export interface FactionTriggers {
  /** Rows by the detachment's name. */
  detachments: RowsByName
  /** Rows by the datasheet's name, as `triggerKey` returns it. */
  units: RowsByName
  /** Enhancements and Upgrades, by `detachmentCardKey`. */
  cards: RowsByName
}

/**
 * Key of an Enhancement or Upgrade. Contains the detachment's name, since two detachments may have different cards with
 * the same name.
 */
export const detachmentCardKey = (detachment: string, name: string): string =>
  `${detachment}:${triggerKey(name)}`

// ---- Rules whose phases can't be read from their texts ----

const ATTACKS: readonly RuleTime[] = [{ phase: 'shooting', turn: 'your' }]
/**
 * With 'either', a row passes both `actsIn` and `reactsIn` in gathering.ts, so it is offered to
 * both players. 'your' passes only the first, and 'opponent' only the second.
 */
const FIGHTS: readonly RuleTime[] = [{ phase: 'fight', turn: 'either' }]
const COMMAND: readonly RuleTime[] = [{ phase: 'command', turn: 'your' }]
const SHOT_AT: readonly RuleTime[] = [{ phase: 'shooting', turn: 'opponent' }]
/**
 * For rules that help a unit while it is attacked: shooting in the opponent's turn, but fights in
 * both turns.
 */
const UNDER_ATTACK: readonly RuleTime[] = [...SHOT_AT, ...FIGHTS]
const MOVES: readonly RuleTime[] = [{ phase: 'movement', turn: 'your' }]
const ENEMY_MOVES: readonly RuleTime[] = [{ phase: 'movement', turn: 'opponent' }]
/** When Agile Manoeuvres can be used, in either player's turn. */
const MANOEUVRES: readonly RuleTime[] = [
  { phase: 'movement', turn: 'either' },
  { phase: 'charge', turn: 'either' },
  ...UNDER_ATTACK,
]

/**
 * The phases of rules whose texts don't tell them, by `triggerKey`. Not part of the game data, as phones may still hold
 * older data of the 10th edition.
 */
export const TIMING_CORRECTIONS: ReadonlyMap<string, readonly RuleTime[]> = new Map<
  string,
  readonly RuleTime[]
>([
  [
    'power from pain',
    [
      { phase: 'command', turn: 'your', timing: 'start', prompt: 'reminder' },
      ...ATTACKS,
      ...FIGHTS,
      // Each enemy unit that fails a Battle-shock test gives a Pain token.
      { phase: 'command', turn: 'opponent' },
    ],
  ],
  [
    'code chivalric',
    [
      { phase: 'round-start', turn: 'either', rounds: [1], prompt: 'choice' },
      { phase: 'end', turn: 'either' },
    ],
  ],
  [
    'voice of command',
    [
      { phase: 'command', turn: 'your', prompt: 'reminder' },
      { phase: 'movement', turn: 'your', timing: 'end' },
    ],
  ],
  [
    'cult ambush',
    [{ phase: 'movement', turn: 'opponent', timing: 'end', prompt: 'reminder' }, ...UNDER_ATTACK],
  ],
  ['the shadow of chaos', [{ phase: 'command', turn: 'either' }]],
  ['adrenal infusions', SHOT_AT],
  ['advanced scouting', ATTACKS],
  ['armorium cherub', [...ATTACKS, ...FIGHTS]],
  ['atavistic instigation', ATTACKS],
  ['bastion shield', SHOT_AT],
  ['bio minefield', ENEMY_MOVES],
  ['blacklight marker drones', ATTACKS],
  ['blinding spray', FIGHTS],
  ['callous competition', [...ATTACKS, ...FIGHTS]],
  ['calm under fire', COMMAND],
  ['catch dat red bit', COMMAND],
  ['champion slayer', FIGHTS],
  ['curse of the walking pox', FIGHTS],
  ['curse of life', ATTACKS],
  ['dakkamek', MOVES],
  ['demi company commander', COMMAND],
  ['engine speaker', COMMAND],
  ['exemplary officer', COMMAND],
  ['falsehood', MOVES],
  ['fleet of foot', SHOT_AT],
  ['frenzied reprisal', UNDER_ATTACK],
  ['gilded guardians', ATTACKS],
  ['grot assistant', ATTACKS],
  ['heralds of the throne', COMMAND],
  ['incandaeum', ATTACKS],
  ['indomitable strength of will', MANOEUVRES],
  [
    'inevitable death',
    [
      { phase: 'shooting', turn: 'opponent' },
      { phase: 'fight', turn: 'opponent' },
    ],
  ],
  ['instruments of the emperor s wrath', FIGHTS],
  ['knightly teachings', COMMAND],
  ['lord of the walking pox', MOVES],
  ['malevolent heraldry', [{ phase: 'round-start', turn: 'either', rounds: [1, 3, 5] }]],
  ['marks of chaos', [...ATTACKS, ...FIGHTS]],
  ['martial honour', FIGHTS],
  ['master of ka tahs', [...COMMAND, ...MOVES, ...ATTACKS, ...FIGHTS]],
  ['monofilament snare', [...ATTACKS, ...ENEMY_MOVES]],
  [
    'murderous agenda',
    [
      { phase: 'round-start', turn: 'either', rounds: [1], prompt: 'choice' },
      { phase: 'command', turn: 'your', timing: 'start', prompt: 'reminder', rounds: [2, 3, 4, 5] },
    ],
  ],
  ['nanoscarab projector', COMMAND],
  ['nanoscarab reanimation beam aura', COMMAND],
  ['no foe shall stand', ATTACKS],
  ['nova burst', MOVES],
  ['one with the warp psychic', [{ phase: 'charge', turn: 'your' }]],
  [
    'numberless horde',
    [
      { phase: 'command', turn: 'your', rounds: [2, 3] },
      { phase: 'command', turn: 'your', rounds: [4], fromPoints: 2000 },
      { phase: 'command', turn: 'your', rounds: [5], fromPoints: 3000 },
    ],
  ],
  ['overwhelming obliteration', ATTACKS],
  ['pain engine aura', [...COMMAND, ...MOVES, ...ATTACKS, { phase: 'charge', turn: 'your' }, ...FIGHTS]],
  ['parasitic infection', FIGHTS],
  ['pestilent familiar psychic', [...ATTACKS, ...FIGHTS]],
  ['pirate prince', MANOEUVRES],
  ['psychic terror psychic', [{ phase: 'command', turn: 'either' }]],
  ['putrefying stink', ENEMY_MOVES],
  ['radial suffusion', [{ phase: 'command', turn: 'your', timing: 'start', rounds: [2, 3, 4, 5] }]],
  ['ram jets', MOVES],
  ['recursive reanimation', COMMAND],
  ['repulsor grid', SHOT_AT],
  ['sadistic fulcrum', ATTACKS],
  ['searing soulflame', ATTACKS],
  ['servo scribes', COMMAND],
  ['shieldbreaker', ATTACKS],
  ['skulls for khorne', FIGHTS],
  ['sorrowsyphon', ATTACKS],
  ['styrix s duty bondsman', [...ATTACKS, ...FIGHTS]],
  ['summon the cult', ENEMY_MOVES],
  ['supercharged squig oil', MOVES],
  ['swallow whole', FIGHTS],
  ['talon sortie', MOVES],
  ['tempting addendum', [...ATTACKS, ...FIGHTS]],
  ['that ll learn ya', COMMAND],
  ['the tome of ectoclades', COMMAND],
  ['their number is legion', COMMAND],
  ['turbo boostas', MOVES],
  ['underground egress', ENEMY_MOVES],
  ['unholy bloodshed', [...ATTACKS, ...FIGHTS]],
  ['using sir hekhtur', UNDER_ATTACK],
  ['wardens of the dark cells', FIGHTS],
])

// ---- Rows ----

type Rule = Pick<PhaseTrigger, 'id' | 'name' | 'text' | 'source'> & Partial<PhaseTrigger>

/**
 * The rows of a rule, one for each phase in which it can be used. `stratagems`: those of its detachment, which the rule
 * may make cheaper.
 */
function rowsOf(rule: Rule, edition?: EditionId, stratagems: readonly Stratagem[] = []): PhaseTrigger[] {
  // Without an edition there are no core Stratagems to pass on, and `stratagems` is then ignored
  // as well. Army rules take this path.
  const core = edition && editionRules(edition).coreStratagems
  // A correction replaces whatever the text says. It is found by the rule's name alone, so an
  // ability, a card and an army rule with the same name would all get the same times.
  const times =
    TIMING_CORRECTIONS.get(triggerKey(rule.name)) ?? ruleTimes(rule.text, core && [...core, ...stratagems])
  // The first time keeps the plain id, and later ones add their phase. For 'inevitable death' the
  // shooting row has the id of the rule, and the fight row has that id with ":fight" at the end.
  // `isSecondTime` in gathering.ts relies on this form to drop a repeated row, so the order of the
  // times and the suffix matter. `prompt` is taken out of `time` first, as the spread would
  // otherwise put it on unit rows too.
  return times.map(({ prompt, ...time }, at) => ({
    ...rule,
    ...time,
    id: at ? `${rule.id}:${time.phase}` : rule.id,
    // Units have too many abilities for all of them to pop up.
    ...(prompt && rule.source !== 'unit' && { prompt }),
  }))
}

/**
 * Wraps the entries in a lookup that calls `read` for a name on the first request only. Callers
 * get the same array each time, so they must not change it.
 */
const named = <T>(
  entries: Iterable<readonly [string, T]>,
  read: (item: T) => readonly PhaseTrigger[],
): RowsByName => {
  // For a repeated key the last entry wins. `datasheetTriggers` depends on this: it puts legacy
  // names first, so that a datasheet's current name beats an equal legacy name of another.
  const items = new Map(entries)
  const rows = new Map<string, readonly PhaseTrigger[]>()
  return {
    get(name) {
      const item = items.get(name)
      // Tests `has` rather than the stored value, and stores empty lists too. Unknown names aren't
      // stored.
      if (item !== undefined && !rows.has(name)) rows.set(name, read(item))
      return rows.get(name)
    },
  }
}

/**
 * Takes only the rule and no faction, so one result serves wherever the same rule is used.
 */
export const armyRuleTriggers = memoize(({ name, description }: ArmyRule): readonly PhaseTrigger[] =>
  rowsOf({ id: `army:${triggerKey(name)}`, name, text: description, source: 'army' }),
)

/**
 * Passes on the Stratagems of the same detachment, so that a rule that refers to one of them can
 * be timed by it.
 */
const detachmentRows = ({ edition }: Faction, { rules = [], stratagems }: Detachment): PhaseTrigger[] =>
  rules.flatMap(({ name, description, appliesTo }) =>
    rowsOf(
      {
        id: `detachment:${triggerKey(name)}`,
        name,
        text: description,
        source: 'detachment',
        // A rule that only affects the enemy applies whatever units are left.
        ...(appliesTo && !appliesTo.units?.includes(NO_UNIT) && { appliesTo }),
      },
      edition,
      stratagems,
    ),
  )

/**
 * Matches "gain 1CP", "gains 1 CP" and "gain a CP", but not an amount such as "D3 CP". An ability
 * worded that way keeps its row even if it is in `CP_ABILITIES`.
 */
const GIVES_CP = /\bgains? (?:\d|a )? ?CP\b/i

/**
 * Whether the ability gives command points that the app adds automatically or lists for claiming elsewhere. Such an
 * ability needs no row here.
 */
const isPaid = ({ edition, id }: Faction, unit: string, { name, description }: DatasheetAbility): boolean =>
  GIVES_CP.test(description) &&
  Boolean(
    CP_ABILITIES.get(edition)
      ?.get(id)
      ?.get(triggerKey(unit))
      ?.some(({ ability }) => wargearRuleKey(ability) === wargearRuleKey(name)),
  )

/**
 * Three kinds of abilities are left out: those named like an army rule, those whose names begin
 * with "Damaged:", and those that `isPaid` recognises. The rest get ids made of unit and ability,
 * so equal abilities on two datasheets stay separate rows.
 */
function unitRows(
  faction: Faction,
  { name: unit, abilities, composition }: Datasheet,
  armyRules: readonly ArmyRule[],
): PhaseTrigger[] {
  // Names are normalised on both sides, so differences in punctuation don't let an army rule
  // through as an ability of the unit.
  const ofArmy = new Set(armyRules.map(({ name }) => triggerKey(name)))
  // Used to tell which abilities come from optional wargear. Their rows carry `battlegear`, the
  // name of the ability, so that they can be tied to units that took the item.
  const wargear = wargearOptionAbilityNames(composition)
  return abilities
    .filter(({ name }) => !ofArmy.has(triggerKey(name)) && !/^damaged:/i.test(name))
    .filter((ability) => !isPaid(faction, unit, ability))
    .flatMap((ability) =>
      rowsOf(
        {
          id: `unit:${triggerKey(unit)}:${triggerKey(ability.name)}`,
          name: ability.name,
          text: ability.description,
          source: 'unit',
          unit,
          ...(ability.section && { section: ability.section }),
          ...(composition && isWargearAbility(ability, wargear) && { battlegear: ability.name }),
        },
        faction.edition,
      ),
    )
}

/** When the abilities on these datasheets can be used, by unit name. Leaves out abilities that are `armyRules`. */
export const datasheetTriggers = (
  faction: Faction,
  datasheets: readonly Datasheet[],
  armyRules: readonly ArmyRule[] = faction.armyRules ?? [],
): RowsByName =>
  named(
    [
      ...datasheets.flatMap((datasheet) =>
        (datasheet.legacyNames ?? []).map((name) => ({ name, datasheet })),
      ),
      ...datasheets.map((datasheet) => ({ name: datasheet.name, datasheet })),
    ].map(({ name, datasheet }) => [triggerKey(name), datasheet] as const),
    (datasheet) => unitRows(faction, datasheet, armyRules),
  )

/**
 * The lookup key contains the detachment, but the row's id doesn't, so cards with the same name in
 * two detachments have equal ids. If an Enhancement and an Upgrade of one detachment share a name,
 * the Upgrade wins, as it comes later in the list.
 */
function cardTriggers({ edition, id, detachments = [] }: Faction): RowsByName {
  const items = detachments.flatMap(({ name: detachment, enhancements = [], upgrades = [], stratagems }) =>
    [
      ...enhancements.map(({ name, text = '' }) => ({ name, text, enhancement: name })),
      ...upgrades.map(({ name, text = '' }) => ({ name, text, upgrade: name })),
    ].map((item) => [detachmentCardKey(detachment, item.name), { item, stratagems }] as const),
  )
  // A card in `CP_ITEMS` loses all its rows, whatever its text says. This is stricter than
  // `isPaid`, which also requires the text to mention the gain.
  return named(items, ({ item, stratagems }) =>
    CP_ITEMS.get(edition)?.get(id)?.has(triggerKey(item.name))
      ? []
      : rowsOf({ ...item, id: `unit:${triggerKey(item.name)}`, source: 'unit' }, edition, stratagems),
  )
}

/**
 * Memoized because the lookups fill up as they are used: building them again for each call would
 * throw away the rows already worked out.
 */
const triggersOf = memoize(
  (faction: Faction): FactionTriggers => ({
    detachments: named(
      (faction.detachments ?? []).map((detachment) => [detachment.name, detachment] as const),
      (detachment) => detachmentRows(faction, detachment),
    ),
    units: datasheetTriggers(faction, faction.units),
    cards: cardTriggers(faction),
  }),
)

/**
 * Returns `undefined` if there is no data for this faction in the edition.
 */
export function phaseTriggers(edition: EditionId, factionId: string): FactionTriggers | undefined {
  const faction = getFactionData(edition, factionId)
  return faction && triggersOf(faction)
}
