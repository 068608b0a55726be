import { trk } from '@/i18n/tr'
import { CHAPTERS } from '@/w40k/data/chapters'
import type { PhaseId } from '@/w40k/data/phases'
import type { BattleChoice } from '@/w40k/datasheets/derived/records'

/** A choice that a rule gives its player during the battle. */
export interface ArmyChoice {
  factionId: string | readonly string[]
  /**
   * The detachment that offers the choice, or the ending of its name (`detachmentSuffix`). Without either, the whole
   * army has the choice.
   */
  detachment?: string
  detachmentSuffix?: string
  /** Name of the rule that offers the choice; picks are stored under it. */
  rule: string
  /** The army-wide choice that the detachment's choice replaces. */
  replacesRule?: string
  /** Versions of the choice in the 10th edition, and in boxed forces that print their own text. */
  earlier?: readonly ArmyChoice[]
  /** Set if only earlier editions have this choice. */
  earlierOnly?: true

  // These fields say where the options come from. Without them, the options are read from the text of the rule itself.
  targets?: 'own-rule-units' | 'opponent-units'
  options?: readonly string[]
  card?: { unit: string; section: string }
  /** The rule itself is the only option, shown under this name. */
  selfOption?: string
  /** Names of army rules, each of which the player can pick as an option. */
  optionRules?: readonly string[]
  /** The army rule whose text lists the options. */
  optionsFrom?: string
  numberedOnly?: boolean
  /** Each option's name begins with its kind ("Deed: …"), and the player picks one of each kind. */
  oneOfEachKind?: true

  /** The player picks one keyword for all copies of the unit. */
  keywordPick?: { unit: string; text: string }
  phase: PhaseId
  /**
   * How often the player can choose: once each battle round, or in each turn of their own, of the opponent, or of both
   * players. In a turn, they can choose from `phase` on.
   */
  window: 'round' | 'your' | 'opponent' | 'turn'
  rounds?: readonly number[]
  /** How many options the player can pick in one round or turn. */
  maxPicks: number
  /** This detachment allows one more pick: in every round (or only in `rounds`), or in this `phase` of every turn. */
  oneMore?: { detachment: string; rounds?: readonly number[]; phase?: PhaseId }
  maxWindows?: number
  duration: 'round' | 'battle' | 'phase' | 'two-turns'
  oncePerBattle?: boolean
  optionOncePerBattle?: boolean
  /** The options can be rolled for, so the same one can come up again. */
  mayBeRolled?: boolean
  extraUses?: readonly ExtraOptionUses[]
  /** If the army has this unit, one option may be taken a second time in the battle. */
  spentUnlock?: { unit: string }
  /** If the army has this unit, any option may be taken again. */
  repeatWhile?: { unit: string; note: string }
  /** A later pick ends the earlier ones. */
  supersede?: boolean
  optionFx?: Readonly<
    Record<string, Pick<BattleChoice, 'scope' | 'statDelta' | 'weaponDelta' | 'weaponScope' | 'besides'>>
  >
  /** The units that a pick affects if the detachment's rule names none. */
  optionScope?: { keywords: string[] }
  /** With this detachment, units with the keyword only ever get this option. */
  onlyOption?: { detachment: string; keyword: string; option: string }
  /** Whether the app asks for the choice by itself: each time it can be made, or only in the first battle round. */
  autoOpen?: boolean | 'first-round'
  prompt?: string
}

/** A rule that lets an army use options more than once. */
export interface ExtraOptionUses {
  detachment: string
  unit?: string
  option?: string
  options?: readonly string[]
  /** The options share the `extra` uses between them. Otherwise, each option has that many extra uses of its own. */
  shared?: boolean
  rule: string
  extra: number
}

const IN_COMMAND = { phase: 'command', autoOpen: true } as const
const EACH_ROUND = { ...IN_COMMAND, window: 'round', maxPicks: 1, duration: 'round' } as const
const FIRST_ROUND = { ...EACH_ROUND, rounds: [1], duration: 'battle' } as const
const EACH_TURN = {
  ...IN_COMMAND,
  window: 'your',
  maxPicks: 1,
  duration: 'two-turns',
} as const
const EACH_TURN_ANOTHER = { ...EACH_TURN, optionOncePerBattle: true } as const

const WAAAGH: ArmyChoice = {
  ...EACH_TURN,
  factionId: 'orks',
  rule: 'Waaagh!',
  selfOption: 'War Cry',
  oncePerBattle: true,
  autoOpen: false,
}

const BENEDICTIONS: ArmyChoice = {
  ...FIRST_ROUND,
  factionId: 'adeptus-mechanicus',
  detachment: 'Data-Psalm Conclave',
  rule: 'Benedictions of the Omnissiah',
  prompt: trk('Pick one Benediction. Your CULT MECHANICUS units have it for the whole battle.'),
}

const DOCTRINES: ArmyChoice = {
  ...EACH_TURN_ANOTHER,
  factionId: CHAPTERS,
  rule: 'Combat Doctrines',
  onlyOption: { detachment: 'Wrath of the Doomed', keyword: 'Death Company', option: 'Assault Doctrine' },
  prompt: trk(
    'At the start of your Command phase, you can pick one Doctrine for your units until your next Command phase begins. To play this turn without one, press Done.',
  ),
}

const VOWS: ArmyChoice = {
  ...FIRST_ROUND,
  factionId: 'black-templars',
  rule: 'Templar Vows',
  prompt: trk('Pick one Vow. Your ADEPTUS ASTARTES units have it for the whole battle.'),
}

const OATH: ArmyChoice = {
  ...FIRST_ROUND,
  factionId: 'imperial-knights',
  rule: 'Code Chivalric',
  optionFx: {
    'Quality: Eager for the Challenge': { statDelta: { M: 2 } },
    'Quality: Legacy Unsullied': { statDelta: { OC: 2, Ld: -1 } },
  },
  maxPicks: 2,
  oneOfEachKind: true,
  prompt: trk(
    'Pick the Deed and the Quality of your Oath, or roll a D6 for each. The Quality lasts for the whole battle.',
  ),
}

const MISSION_TACTICS: ArmyChoice = {
  ...EACH_TURN_ANOTHER,
  factionId: 'imperial-agents',
  detachment: 'Ordo Xenos, Alien Hunters',
  rule: 'Deathwatch Mission Tactics',
  prompt: trk(
    'At the start of your Command phase, you can pick one Mission Tactic, each only once in the battle. Your DEATHWATCH units have it until your next Command phase begins.',
  ),
}

const AUGMENTATIONS: ArmyChoice = {
  ...FIRST_ROUND,
  factionId: 'chaos-space-marines',
  detachment: 'Creations of Bile',
  rule: 'Experimental Augmentations',
  maxPicks: 2,
  optionFx: {
    'Cholinergic Accelerants': { weaponDelta: { a: 1 }, weaponScope: { kind: 'melee' } },
    'Hyperadrenal Infusion': { statDelta: { M: 2 } },
    'Paraneural Reactions': { weaponDelta: { skill: -1 }, weaponScope: { kind: 'melee' } },
    'Supracutaneous Chitination': { statDelta: { T: 1 } },
    'Macrotensile Sinews': { weaponDelta: { s: 1 }, weaponScope: { kind: 'melee' } },
    'Ophthalmic Enhancement': { weaponDelta: { skill: -1 }, weaponScope: { kind: 'ranged' } },
  },
  prompt: trk(
    'Pick one augmentation, or roll two D6 and mark the numbered results. Your HERETIC ASTARTES INFANTRY models (excluding DAMNED) have them for the whole battle.',
  ),
}

const FOR_DAEMONS = { scope: { keywords: ['Blood Legions'] } }

const ATONEMENT: ArmyChoice = {
  ...EACH_TURN_ANOTHER,
  factionId: 'adepta-sororitas',
  detachment: 'Penitent Host',
  rule: 'Desperate for Redemption',
  optionScope: { keywords: ['Penitent'] },
  optionFx: { 'The Path of the Penitent': { statDelta: { M: 3 } } },
}

export const ARMY_CHOICES: readonly ArmyChoice[] = [
  {
    ...EACH_ROUND,
    factionId: 'world-eaters',
    rule: 'Blessings of Khorne',
    optionsFrom: 'The Blessings',
    maxPicks: 2,
    // Granted by "Skulls for the Skull Throne!".
    oneMore: { detachment: 'Berzerker Warband', phase: 'fight' },
    prompt: trk(
      'At the start of the battle round, roll 8D6 and spend them to activate up to two Blessings. They last until the round ends.',
    ),
  },
  {
    factionId: 'world-eaters',
    detachment: 'Butchers of Khorne',
    rule: 'Adamantine Avalanche',
    optionsFrom: 'Blessings of Khorne',
    phase: 'fight',
    window: 'turn',
    maxPicks: 1,
    duration: 'phase',
    earlier: [],
    prompt: trk(
      'At the start of the Fight phase, with a TERMINATOR SQUAD unit engaged, roll 8D6 and spend them to activate one more Blessing. Your TERMINATOR SQUAD units have it until the phase ends.',
    ),
  },
  {
    factionId: 'world-eaters',
    detachment: 'Khorne Daemonkin',
    rule: 'Blood Tithe',
    phase: 'command',
    window: 'turn',
    maxPicks: 4,
    duration: 'battle',
    optionFx: {
      'Daemonic Rage': FOR_DAEMONS,
      'Boon of Blood': FOR_DAEMONS,
      'Might of Khorne': FOR_DAEMONS,
    },
    prompt: trk(
      'At the start of the Command phase, you can spend Blood Tithe points on one ability. Your units have it for the rest of the battle.',
    ),
  },
  {
    ...EACH_ROUND,
    factionId: 'adeptus-mechanicus',
    rule: 'Doctrina Imperatives',
    optionRules: ['Protector Imperative', 'Conqueror Imperative'],
    optionFx: {
      'Protector Imperative': { weaponDelta: { skill: -1 }, weaponScope: { kind: 'ranged' } },
      'Conqueror Imperative': {
        weaponDelta: { skill: -1 },
        weaponScope: { kind: 'melee' },
        besides: { appliesTo: { keywords: ['Battleline'] }, weaponDelta: { ap: -1 } },
      },
    },
    prompt: trk(
      'At the start of the battle round, pick one Imperative. Your units with this ability have it until the round ends.',
    ),
  },
  {
    ...EACH_ROUND,
    factionId: 'chaos-knights',
    rule: 'Harbingers of Dread',
    optionsFrom: 'Dread Abilities',
    numberedOnly: true,
    rounds: [1, 3, 5],
    maxPicks: 2,
    oneMore: { detachment: 'Traitoris Lance', rounds: [1] },
    optionOncePerBattle: true,
    mayBeRolled: true,
    duration: 'battle',
    prompt: trk(
      'Pick one Dread ability, or roll two D6 and mark the numbered results. They stay active for the rest of the battle.',
    ),
  },
  {
    ...WAAAGH,
    window: 'turn',
    prompt: trk(
      'Once per battle, at the start of either player’s Command phase, you can call a Waaagh!. Your units are riled up until the end of the next turn.',
    ),
    earlier: [
      {
        ...WAAAGH,
        optionFx: { 'War Cry': { weaponDelta: { s: 1, a: 1 }, weaponScope: { kind: 'melee' } } },
        prompt: trk(
          'Once per battle, at the start of your Command phase, you can call a Waaagh!. It is active until your next Command phase begins.',
        ),
      },
    ],
  },
  {
    ...FIRST_ROUND,
    factionId: 'tyranids',
    detachment: 'Invasion Fleet',
    rule: 'Hyper-adaptations',
    prompt: trk('Pick one Hyper-adaptation. Your TYRANIDS units have it for the whole battle.'),
  },
  {
    ...FIRST_ROUND,
    factionId: 'death-guard',
    rule: "Nurgle's Gift (Aura)",
    optionsFrom: 'Afflicted',
    prompt: trk(
      'As battle formations are declared, pick one Plague for the whole battle. Every Afflicted enemy unit suffers it.',
    ),
  },
  {
    ...EACH_ROUND,
    factionId: 'death-guard',
    detachment: 'Champions of Contagion',
    rule: 'Manifold Maladies',
    replacesRule: "Nurgle's Gift (Aura)",
    optionsFrom: 'Afflicted',
    duration: 'battle',
    supersede: true,
    prompt: trk(
      'At the start of the battle round, you can pick a new Plague. It replaces the previous one, and every Afflicted enemy unit suffers it.',
    ),
  },
  {
    ...DOCTRINES,
    optionsFrom: 'Combat Doctrines',
    extraUses: [
      { detachment: 'Blade of Ultramar', unit: 'Marneus Calgar', rule: 'Mastered Doctrines', extra: 1 },
      { detachment: 'Assault Brethren', option: 'Assault Doctrine', rule: 'Assault Mastery', extra: 1 },
      { detachment: 'Tactical Brethren', option: 'Tactical Doctrine', rule: 'Tactical Mastery', extra: 1 },
      {
        detachment: 'Devastator Brethren',
        option: 'Devastator Doctrine',
        rule: 'Devastator Mastery',
        extra: 1,
      },
      {
        detachment: "Forgefather's Seekers",
        option: 'Devastator Doctrine',
        rule: "Vulkan's Quest",
        extra: 1,
      },
      { detachment: 'Gladius Task Force', shared: true, rule: 'Codex Discipline', extra: 1 },
      {
        detachment: 'Spearpoint Task Force',
        options: ['Assault Doctrine', 'Tactical Doctrine'],
        shared: true,
        rule: 'Storm-swift Onslaught',
        extra: 1,
      },
    ],
    earlier: [
      { ...DOCTRINES, detachment: 'Gladius Task Force' },
      {
        ...DOCTRINES,
        factionId: 'space-marines',
        detachment: 'Blade of Ultramar',
        rule: 'Mastered Doctrines',
        maxWindows: 3,
        repeatWhile: { unit: 'Marneus Calgar', note: trk('while he is on the battlefield') },
      },
    ],
  },
  { ...VOWS, detachment: 'Vow-Sworn Crusaders', earlier: [VOWS] },
  OATH,
  {
    ...OATH,
    detachment: 'Questoris Companions',
    replacesRule: OATH.rule,
    optionsFrom: OATH.rule,
    optionScope: { keywords: ['Imperial Knights'] },
    rounds: [1, 2, 3, 4, 5],
    // In later rounds, the player opens the choice: only they know when an Oath is fulfilled.
    autoOpen: 'first-round',
    optionOncePerBattle: true,
    prompt: trk(
      'Pick the Deed and the Quality of your Oath. Once it is fulfilled, you swear another one at the start of your next turn, with a Deed and a Quality that you have not had. Qualities last for the whole battle.',
    ),
  },
  {
    ...EACH_ROUND,
    factionId: 'tyranids',
    detachment: 'Synaptic Nexus',
    rule: 'Synaptic Imperatives',
    optionOncePerBattle: true,
    prompt: trk(
      'At the start of the battle round, you can pick one Synaptic Imperative, each only once in the battle. Your TYRANIDS units within Synapse Range have it until the round ends.',
    ),
  },
  {
    ...EACH_TURN_ANOTHER,
    factionId: 'world-eaters',
    detachment: 'Cult of Blood',
    rule: 'Idols of Khorne',
    prompt: trk(
      'At the start of your Command phase, you can pick one Idol, each only once in the battle. Your WORLD EATERS TITANIC and MONSTER units have it until your next Command phase begins.',
    ),
  },
  {
    ...MISSION_TACTICS,
    earlier: [
      { ...MISSION_TACTICS, detachment: 'Ordo Xenos Alien Hunters' },
      {
        ...MISSION_TACTICS,
        factionId: 'deathwatch',
        detachment: 'Black Spear Task Force',
        rule: 'Mission Tactics',
      },
    ],
  },
  {
    ...EACH_TURN,
    factionId: 'imperial-agents',
    detachment: 'Imperialis Fleet',
    rule: 'At All Costs',
    prompt: trk(
      'At the start of your Command phase, you can pick one effect. Your AGENTS OF THE IMPERIUM units have it until your next Command phase begins.',
    ),
  },
  {
    ...EACH_TURN_ANOTHER,
    factionId: 'thousand-sons',
    detachment: 'Grand Coven',
    rule: 'Kindred Sorcery',
    optionFx: {
      'Imbued Manifestation': {
        weaponDelta: { range: 6 },
        weaponScope: { kind: 'ranged', keywords: ['Psychic'] },
      },
    },
    prompt: trk(
      'In your Command phase, you can pick one effect, each only once in the battle. Your THOUSAND SONS models have it until your next Command phase begins.',
    ),
  },
  {
    ...BENEDICTIONS,
    earlier: [{ ...BENEDICTIONS, rule: 'Benediction of the Omnissiah' }],
  },
  {
    ...EACH_TURN,
    factionId: 'adeptus-mechanicus',
    detachment: 'Haloscreed Battle Clade',
    rule: 'Noospheric Transference',
    optionScope: { keywords: ['Halo Override'] },
    optionFx: {
      'Electromotive Energisation': { statDelta: { M: 2 } },
      'Microactuator Bracing': { statDelta: { T: 1 } },
    },
    prompt: trk(
      'In your Command phase, pick one Override ability. The units that you give HALO OVERRIDE have it until your next Command phase begins.',
    ),
  },
  { ...AUGMENTATIONS, earlier: [{ ...AUGMENTATIONS, rule: 'Creations of Bile' }] },
  {
    ...EACH_TURN_ANOTHER,
    factionId: 'drukhari',
    detachment: 'Spectacle of Spite',
    rule: 'Combat Drugs',
    maxPicks: 2,
    mayBeRolled: true,
    optionFx: {
      Adrenalight: { weaponDelta: { a: 1 }, weaponScope: { kind: 'melee' } },
      Hypex: { statDelta: { M: 2 } },
      Serpentin: { weaponDelta: { skill: -1 }, weaponScope: { kind: 'melee' } },
      Painbringer: { statDelta: { T: 1 } },
      'Grave Lotus': { weaponDelta: { s: 1 }, weaponScope: { kind: 'melee' } },
      Splintermind: {
        statDelta: { Ld: -1 },
        weaponDelta: { skill: -1 },
        weaponScope: { kind: 'ranged' },
      },
    },
    prompt: trk(
      'At the start of your Command phase, pick a drug that you have not picked before, or roll two D6 and mark the numbered results. Your WYCH CULT models have them until your next Command phase begins.',
    ),
  },
  {
    ...EACH_ROUND,
    factionId: 'drukhari',
    detachment: 'Kabalite Cartel',
    rule: 'Murderous Agenda',
    prompt: trk(
      'Pick the Contract that you have. Your KABAL and BLADES FOR HIRE units have its ability until the round ends. Once its unit has been destroyed, your next Command phase brings 3 Pain tokens, and you press Done without a pick.',
    ),
  },
  {
    ...EACH_TURN,
    factionId: 'chaos-space-marines',
    detachment: "Huron's Marauders",
    rule: 'Tyrannical Motivation',
    optionFx: { "Huron's Elite": { weaponDelta: { skill: -1 } } },
    prompt: trk(
      'In your Command phase, pick one effect. Your HERETIC ASTARTES INFANTRY units have it until your next Command phase begins.',
    ),
  },
  {
    ...EACH_ROUND,
    factionId: 'astra-militarum',
    detachment: 'Siege Regiment',
    rule: 'Artillery Support',
    prompt: trk('At the start of the battle round, pick one kind of Artillery Support for this round.'),
  },
  {
    ...ATONEMENT,
    prompt: trk(
      'At the start of your Command phase, you can pick one Vow, each only once in the battle. Your PENITENT units have it until your next Command phase begins.',
    ),
    earlier: [
      {
        ...ATONEMENT,
        ...EACH_ROUND,
        prompt: trk(
          'At the start of the battle round, you can pick one Vow, each only once in the battle. Your PENITENT units have it until the round ends.',
        ),
      },
    ],
  },
  {
    ...EACH_TURN,
    factionId: 'thousand-sons',
    rule: 'Cabal of Sorcerers',
    optionsFrom: 'Rituals',
    phase: 'shooting',
    maxPicks: 4,
    duration: 'phase',
    prompt: trk(
      'Attempt your Rituals and mark those that manifested. Their effects last until the end of the phase.',
    ),
  },
  {
    ...EACH_ROUND,
    factionId: 'adeptus-custodes',
    earlierOnly: true,
    detachment: 'Shield Host',
    rule: 'Martial Mastery',
    optionFx: { 'Piercing Strikes': { weaponDelta: { ap: -1 }, weaponScope: { kind: 'melee' } } },
    prompt: trk(
      'At the start of the battle round, you can pick one effect. Your models with Martial Ka’tah have it until the next round begins.',
    ),
  },
  {
    ...EACH_ROUND,
    factionId: CHAPTERS.filter((id) => id !== 'black-templars'),
    earlierOnly: true,
    detachment: 'Librarius Conclave',
    rule: 'Psychic Disciplines',
    optionFx: { 'Biomancy Discipline': { statDelta: { M: 2 } } },
    prompt: trk(
      'At the start of the battle round, pick one Discipline. Your ADEPTUS ASTARTES PSYKER units have it until the round ends.',
    ),
  },
  {
    ...EACH_ROUND,
    factionId: 'black-templars',
    earlierOnly: true,
    detachment: 'Wrathful Procession',
    rule: 'Wrathful Procession',
    optionFx: {
      'Chorus of Relentless Hate': { statDelta: { M: 2 } },
      'Rite of Perfervid Wrath': { weaponDelta: { s: 1 }, weaponScope: { kind: 'melee' } },
    },
    prompt: trk(
      'At the start of the battle round, you can pick one Litany. Your ADEPTUS ASTARTES INFANTRY and MOUNTED units have it until the round ends.',
    ),
  },
  {
    ...FIRST_ROUND,
    factionId: 'blood-angels',
    earlierOnly: true,
    detachment: 'Angelic Inheritors',
    rule: 'Legacy of the Angel',
    maxPicks: 2,
    prompt: trk('Pick two effects. Your ADEPTUS ASTARTES CHARACTER units have them for the whole battle.'),
  },
  {
    ...EACH_TURN_ANOTHER,
    factionId: 'space-wolves',
    earlierOnly: true,
    detachment: 'Saga of the Great Wolf',
    rule: 'Master of Wolves',
    spentUnlock: { unit: 'Logan Grimnar' },
    optionFx: { "Hunter's Eye": { weaponDelta: { skill: -1 }, weaponScope: { kind: 'ranged' } } },
    prompt: trk(
      'At the start of your Command phase, you can pick one effect, each only once in the battle. Your ADEPTUS ASTARTES units have it until your next Command phase begins.',
    ),
  },
]
