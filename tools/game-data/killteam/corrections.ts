/*
 * Holds tables of known slips in the Kill Team data, and the functions that apply them to names,
 * teams and datacards. Many tables choose their cards by team name plus a pattern on the card's
 * name, others by an exact "Team/Card" key. correctedCard merges the private tables into one new
 * card, while the exported maps and sets are left to their importers. Patterns and keys use the
 * corrected spelling, such as Ventrilokar, so names have to go through correctedName before
 * correctedCard sees them. A row that fits no card has no effect and raises no error.
 */
import type { KTAction, KTAlliance, KTOperative, KTWeapon } from '@/killteam/data/records'
import type { LinkedNode } from '../source/tree'
import type { Arm } from './convert'

// Corrects what the catalogues have wrong or leave out.

/** Names that the catalogues misspell or extend, with the correct ones. */
const NAMES = new Map([
  ['Elucia Vayne', 'Elucia Vhane'],
  ['Requisitioned Gun Servitor', 'Gun Servitor'],
  ['MV33 Grav-Inhibiter Drone', 'MV33 Grav-Inhibitor Drone'],
  ['Inquistorial Rosette', 'Inquisitorial Rosette'],
  ['Ky-ceramide undersuit', 'KV-ceramide Undersuit'],
  ['Seeker of Diving Arcana', 'Seeker of Divine Arcana'],
  ['Grav-inhibiter', 'Grav-inhibitor'],
  ['Guerrila Warfare', 'Guerrilla Warfare'],
  ['Guerilla Engagement', 'Guerrilla Engagement'],
  ['Kometitiva Streak', 'Kompetitive Streak'],
  ['Voltaghiest Array', 'Voltagheist Array'],
  ['Blink pack', 'Blink Pack'],
  ['Assault shield', 'Assault Shield'],
  ['Multi-dimensional vision', 'Multi-dimensional Vision'],
  ['Toxic lunge', 'Toxic Lunge'],
  ['Plasma knives', 'Plasma Knives'],
  ['Stabilised bolt shells', 'Stabilised Bolt Shells'],
  ['Firestorm bolt shells', 'Firestorm Bolt Shells'],
  ['Long-range scope', 'Long-range Scope'],
  ['Combat blades', 'Combat Blades'],
  ['Plague bells', 'Plague Bells'],
  ['Ventriloquar', 'Ventrilokar'],
  ['Boltpistol', 'Bolt pistol'],
  ['Knuclebustas', 'Knucklebustas'],
  ['Prosperine kopesh', 'Prosperine khopesh'],
  ['Condemnor stake thrower', 'Condemnor stakethrower'],
  ['Atomizer beam', 'Atomiser beam'],
  ['Absolver bolt pistol', 'Absolvor bolt pistol'],
])

/**
 * Matches the whole name, including its case, and returns a name without an entry unchanged. The
 * result isn't looked up again, so each entry has to lead straight to the final spelling.
 */
export const correctedName = (name: string): string => NAMES.get(name) ?? name

/** Ids that keep an operative's former spelling, since saved rosters contain them. */
export const KEPT_OPERATIVE_IDS = new Map([['Ventrilokar', 'ventriloquar']])

/** Unique actions that the catalogues name after their operative. */
export const ACTION_NAMES = new Map([
  ['Death Korps Medic', 'Medikit'],
  ['Navis Gheistskull', 'Boost'],
])

/** Categories that are neither printed on a card nor used by a limit. */
export const NON_KEYWORD_CATEGORIES = new Set([
  'Reference',
  'Configuration',
  'Piercing2',
  'PiercingX',
  'Max Two',
])

const ALLIANCES: [KTAlliance, string][] = [
  [
    'imperium',
    `angels-of-death battleclade celestian-insidiants death-korps deathwatch elucidian-starstriders exaction-squad
    hunter-clade imperial-navy-breachers inquisitorial-agents kasrkin novitiates phobos-strike-team ratling sanctifier
    scout-squad spectre-squad strike-force-variel tempestus-aquilons wolf-scouts`,
  ],
  [
    'chaos',
    `blooded chaos-cult fellgor-ravagers gellerpox-infected goremonger legionaries murderwing nemesis-claw
    plague-marines warpcoven`,
  ],
]

/**
 * A team in neither list counts as xenos without any warning, so a new team of the Imperium or of
 * Chaos needs an entry above. For example, 'wolf-scouts' gives 'imperium' and 'kommandos' gives
 * 'xenos'.
 */
export function allianceOf(team: string): KTAlliance {
  // The lists run over several lines, hence the split at any white space. It also makes a match
  // cover a whole id, where a search in the string would accept 'scout'.
  return ALLIANCES.find(([, teams]) => teams.split(/\s+/).includes(team))?.[0] ?? 'xenos'
}

/** Team rules that work like abilities of some of the team's datacards. */
const SHARED_ABILITIES: [team: string, card: RegExp, abilities: string[]][] = [
  [
    'Angels of Death',
    /./,
    ['Aggressive', 'Dueller', 'Hardy', 'Mobile', 'Resolute', 'Sharpshooter', 'Siege Specialist', 'Stealthy'],
  ],
  [
    'Blades of Khaine',
    /^Dire Avenger/,
    [
      'The Slicing Hurricane',
      'Death of a Thousand Blades',
      'Vigilance of the Avenger',
      'Unstinting, Immovable',
      'Raging Heat of the Dying Flame',
    ],
  ],
  [
    'Blades of Khaine',
    /^Howling Banshee/,
    ['The Woe', 'Rain of Tears', 'Shriek-That-Kills', 'Acrobatic', 'Scream-That-Steals'],
  ],
  [
    'Blades of Khaine',
    /^Striking Scorpion/,
    [
      'Patient Stalk, Sudden Blow',
      'Strike and Fade',
      "Scorpion's Eye",
      'Merciless Strikes',
      'One with the Gloom',
    ],
  ],
  [
    'Chaos Cult',
    /^Chaos (Mutant|Torment)/,
    ['Deformed Wings', 'Fleet', 'Chitinous', 'Horned', 'Sinewed', 'Barbed'],
  ],
]

/**
 * Joins the lists of the rows that fit both team and card, and gives an empty list if none does.
 * 'Chaos Cult' with 'Chaos Torment' gives the six names from 'Deformed Wings' to 'Barbed'. The
 * team is given by its displayed name here, not by the id that allianceOf takes.
 */
export const sharedAbilities = (team: string, card: string): string[] =>
  SHARED_ABILITIES.filter(([of, name]) => of === team && name.test(card)).flatMap(
    ([, , abilities]) => abilities,
  )

/**
 * One list of weapons on a datacard, with the alternatives that it offers. The functions in
 * MERGED_CHOICES take these lists by position: setOrPair expects sets, ranged, melee, but the
 * sergeant's function expects melee before ranged.
 */
interface Found {
  group: LinkedNode
  arms: Arm[]
}

/**
 * Pairs each arm of one list with each arm of the other, so 2 and 3 arms give 6, and an empty list
 * gives none. The names reach allowed in the order of the arguments, joined by '; '. The
 * sergeant's pattern depends on that: with the ranged arms first, 'Plasma pistol; Chainsword'
 * passes, and a plasma pistol followed by another melee weapon is dropped.
 */
const both = (first: Arm[], second: Arm[], allowed: (names: string) => boolean = () => true): Arm[] =>
  first
    .flatMap((one) =>
      second.map((other) => ({
        ids: [...one.ids, ...other.ids],
        names: [...one.names, ...other.names],
        weapons: [...one.weapons, ...other.weapons],
      })),
    )
    .filter(({ names }) => allowed(names.join('; ')))

/** Merges three choices into one: a set, or a ranged and a melee weapon. */
const setOrPair = ([sets, ranged, melee]: Found[]): Found[] => [
  { group: sets!.group, arms: [...sets!.arms, ...both(ranged!.arms, melee!.arms)] },
]

/** Datacards on which the choice from one list of weapons depends on another list. */
export const MERGED_CHOICES = new Map<string, (found: Found[]) => Found[]>([
  ['Hunter Clade/Skitarii Ranger Alpha', setOrPair],
  ['Hunter Clade/Skitarii Vanguard Alpha', setOrPair],
  [
    'Angels of Death/Assault Intercessor Sergeant',
    ([melee, ranged]) => [
      {
        group: { ...melee!.group, name: 'Weapons' },
        arms: both(ranged!.arms, melee!.arms, (names) => !/Plasma pistol; (?!Chainsword)/.test(names)),
      },
    ],
  ],
])

/** Options that improve the save on the datacard. */
const SAVES = new Map([
  ['Exaction Squad', { option: /dominator maul & assault shield/i, save: '3+' }],
  ['Ratling', { option: /slabshield/i, save: '3+' }],
  ['Warpcoven', { option: /blade & shield/i, save: '4+' }],
])

/**
 * Corrected characteristics of datacards for which the catalogue has outdated values, or those of another card, such as
 * the Deathknell's save.
 */
const FIGURES_MENDED: [team: string, card: RegExp, figures: Partial<KTOperative>][] = [
  ['Fellgor Ravagers', /^(?!Deathknell)/, { save: '5+' }],
  ['Raveners', /Prime/, { wounds: 19 }],
  ['Raveners', /./, { wounds: 18 }],
]

/** Actions whose cost is missing or wrong in the catalogues. */
const ACTION_POINTS: Record<string, number> = { 'Apoplectic Rejuvenation': 1, Apprehend: 0, Jam: 1 }

/**
 * Wrong keywords with their replacements. The keyword has to match exactly, and the pattern keeps
 * the replacement away from cards on which the keyword is right: 'Deathknell' becomes 'Warrior'
 * only on the Warrior's card.
 */
const KEYWORDS_MENDED: [team: string, card: RegExp, from: string, to: string][] = [
  ['Fellgor Ravagers', /^Warrior/, 'Deathknell', 'Warrior'],
  ['Fellgor Ravagers', /^Mangler/, 'Fluxbray', 'Mangler'],
  ['Brood Brothers', /Knife Fighter/, 'Knife Figher', 'Knife Fighter'],
  ['Elucidian Starstriders', /^Elucia/, 'Elucia Vayne', 'Elucia Vhane'],
  ['Blades of Khaine', /./, 'Asuryanl', 'Asuryani'],
  ['Hearthkyn Salvagers', /^Kinlynk/, 'Kynlink', 'Kinlynk'],
  ['Nemesis Claw', /^Ventrilokar/, 'Ventriloquar', 'Ventrilokar'],
]

/** Missing keywords that the rest of the team has. */
const KEYWORDS_LACKING: [team: string, card: RegExp, keyword: string][] = [
  ['Mandrakes', /Shadeweaver/, 'Drukhari'],
  ['Pathfinders', /^Assault Grenadier/, "T'au Empire"],
  ['Pathfinders', /^MV4 Shield/, 'Drone'],
  ['Scout Squad', /Hunter/, 'Imperium'],
  ['Tempestus Aquilons', /Gunner/, 'TEMPESTUS AQUILON'],
  ['Tempestus Aquilons', /Servo-sentry/, 'Imperium'],
  ['Warpcoven', /^Sorcerer/, 'WARPCOVEN'],
]

/** Abilities that a card prints, and its catalogue leaves out. */
const ABILITIES_LACKING: [team: string, card: RegExp, ability: string][] = [
  ['Celestian Insidiants', /^Warrior/, 'Inspired Strikes'],
  ['Hand of the Archon', /^Flayer/, 'Insensible to Pain'],
  ['Novitiates', /^Condemnor/, 'Null Rod'],
  ['Raveners', /^Warrior/, 'Instinctive Behaviour'],
  ['Wolf Scouts', /^Rune Priest/, 'Cast the Runes'],
]

/**
 * A fallback, not an addition: correctedCard ignores these as soon as the card has a list of
 * actions of its own, even an empty one.
 */
const ACTIONS_LACKING: Record<string, KTAction[]> = {
  'Goremonger/Impaler': [{ name: 'Gore-fuel', ap: 1 }],
  'Wolf Scouts/Rune Priest Skjald': [{ name: 'Call the Storm', ap: 1 }],
}

/** Weapons that the catalogues lack. Without the bionic arm, the Bomber couldn't fight. */
const WEAPONS_LACKING: Record<string, KTWeapon> = {
  'Ratling/Ratling Bomber': {
    id: 'b10a-1c00-a2b0-3b0e',
    name: 'Bionic arm',
    melee: true,
    atk: '3',
    hit: '5+',
    dmg: '3/4',
    wr: '',
  },
}

/** Missing melee profiles, by the weapon that they belong to. */
const SECOND_PROFILES: Record<string, KTWeapon> = {
  'Brazier of holy fire': {
    id: 'b4a2-1e40-f401-f14e',
    name: 'Brazier of holy fire (melee)',
    melee: true,
    atk: '4',
    hit: '4+',
    dmg: '4/4',
    wr: 'Shock, Blaze*',
  },
}

/**
 * Only the damage changes. Two cards share this object, the Gunner of the Nemesis Claw and the
 * Kasrkin Gunner of the Inquisitorial Agents, and WEAPONS_MENDED reads it while the module loads,
 * so it has to be declared first.
 */
const PLASMA_GUN: Record<string, Partial<KTWeapon>> = {
  'Plasma gun (standard)': { dmg: '4/6' },
  'Plasma gun (supercharge)': { dmg: '5/6' },
}

/** Skitarii Alphas hit on 4+ with these weapons; the catalogue has the Sicarians' values. */
const ALPHA_WEAPONS: Record<string, Partial<KTWeapon>> = {
  'Power weapon': { hit: '4+' },
  'Taser goad': { hit: '4+' },
}

/** Weapons for which the catalogue has outdated values, or those of another weapon, operative or team. */
const WEAPONS_MENDED: Record<string, Record<string, Partial<KTWeapon>>> = {
  'Battleclade/Technoarcheologist': { 'Servo-arc claw': { hit: '3+' } },
  'Blooded/Traitor Chieftain': { Bayonet: { hit: '3+' } },
  'Brood Brothers/Brood Brother Commander': { Bayonet: { hit: '3+' } },
  'Elucidian Starstriders/Lectro-maester': {
    'Voltaic pistol': { wr: 'Range 8", 1" Devastating 1, Rending' },
  },
  'Fellgor Ravagers/Mangler': { 'Vicious claws': { hit: '4+' } },
  'Farstalker Kinband/Kroot Cold-Blood': { 'Kroot Rifle': { hit: '3+' } },
  'Gellerpox Infected/Sludge-grub': { 'Acid spit': { wr: 'Range 6", 1" Devastating 1, Piercing 1' } },
  'Goremonger/Impaler': {
    'Fleshskewer (ranged)': { wr: 'Range 8", Piercing Crits 1, Stun, Drag*, Prey*' },
  },
  'Hernkyn Yaegirs/Bladekyn': { 'Dual plasma knives': { hit: '3+' } },
  'Hernkyn Yaegirs/Ironbraek': { 'Bolt revolver': { hit: '4+' } },
  'Hernkyn Yaegirs/Riflekyn': { 'Magna-coil rifle (mobile)': { hit: '3+' } },
  'Hernkyn Yaegirs/Tracker': { Hatchet: { dmg: '4/5' } },
  'Hernkyn Yaegirs/Theyn': { 'Bolt shotgun (long range)': { dmg: '2/3' } },
  'Hernkyn Yaegirs/Warrior': { 'Bolt revolver': { hit: '4+' }, 'Bolt shotgun (long range)': { dmg: '2/3' } },
  'Hunter Clade/Skitarii Ranger Alpha': ALPHA_WEAPONS,
  'Hunter Clade/Skitarii Vanguard Alpha': ALPHA_WEAPONS,
  'Nemesis Claw/Gunner': PLASMA_GUN,
  'Inquisitorial Agents/Kasrkin Gunner': PLASMA_GUN,
  'Inquisitorial Agents/Mystic': { Autopistol: { hit: '2+' } },
  'Inquisitorial Agents/Navis Gunner': {
    'Navis las-volley (focused)': { wr: 'Heavy (Dash only), Rending' },
  },
  'Inquisitorial Agents/Navis Void-Jammer': {
    'Gheistskull detonator': { wr: 'Blast 1", Lethal 4+, Limited 1, Silent, Stun, Detonate*' },
  },
  'Wolf Scouts/Fangbearer': { 'Absolvor bolt pistol': { wr: 'Range 8", Piercing Crits 1' } },
  'Wolf Scouts/Fenrisian Wolf': { Fangs: { atk: '4' } },
  'Wolf Scouts/Rune Priest Skjald': { 'Jaws of the World Wolf': { atk: '4' } },
}

/** Actions that the catalogue wrongly gives to requisitioned operatives, by the operative's name. */
const FOREIGN_ACTIONS = new Map([['Kasrkin Sharpshooter', 'Auspex Scan']])

/**
 * Returns a corrected copy and leaves the given card untouched. Each card should pass through
 * once, since a second pass would append the lacking keywords, abilities and weapons again.
 */
export function correctedCard(team: string, card: KTOperative): KTOperative {
  const wrong = KEYWORDS_MENDED.filter(([of, name]) => of === team && name.test(card.name))
  const lacking = KEYWORDS_LACKING.filter(([of, name]) => of === team && name.test(card.name))
  // Keywords are replaced in place, and the lacking ones follow at the end without a test for
  // duplicates. Both keywords and cats go through this, so that a correction reaches the two lists
  // alike.
  const mended = (list: string[]) => [
    ...list.map((each) => wrong.find(([, , from]) => from === each)?.[3] ?? each),
    ...lacking.map(([, , keyword]) => keyword),
  ]
  const place = `${team}/${card.name}`
  const figures = WEAPONS_MENDED[place] ?? {}
  const lackingWeapon = WEAPONS_LACKING[place]
  const shield = SAVES.get(team)
  // Options refer to weapons by id, but SECOND_PROFILES goes by name, so this map leads from one
  // to the other. Weapons without an added profile map to undefined.
  const second = new Map(card.weapons.map(({ id, name }) => [id, SECOND_PROFILES[name]]))
  const choices = card.choices?.map((choice) => ({
    ...choice,
    options: choice.options.map((option) => ({
      ...option,
      weapons: option.weapons.flatMap((id) => {
        // The added profile's id goes right behind that of its weapon, so that an option with the
        // brazier lists both profiles.
        const other = second.get(id)
        return other ? [id, other.id] : id
      }),
      ...(shield?.option.test(option.name) && { save: shield.save }),
    })),
  }))
  // The first fitting row wins, so a narrow pattern has to stand above a broad one: a Ravener
  // Prime gets 19 wounds, and the /./ row below it gives the other Raveners 18.
  const mendedFigures = FIGURES_MENDED.find(([of, name]) => of === team && name.test(card.name))?.[2]
  // For an operative without a foreign action the lookup gives undefined, which equals no name, so
  // nothing is dropped. The cost needs ?? because 0 is valid: with ||, Apprehend would keep the
  // catalogue's value.
  const actions = (card.actions ?? ACTIONS_LACKING[place])
    ?.filter(({ name }) => name !== FOREIGN_ACTIONS.get(card.name))
    .map((action) => ({ ...action, ap: ACTION_POINTS[action.name] ?? action.ap }))
  const forgotten = ABILITIES_LACKING.filter(([of, name]) => of === team && name.test(card.name))
  // Whatever follows the card's own fields overrides them. A list of actions that the filter has
  // emptied is therefore set to undefined, since leaving it out would bring back the uncorrected
  // list.
  return {
    ...card,
    ...mendedFigures,
    ...(forgotten.length && {
      abilities: [...(card.abilities ?? []), ...forgotten.map(([, , ability]) => ability)],
    }),
    keywords: mended(card.keywords),
    cats: mended(card.cats),
    weapons: [
      ...card.weapons.flatMap((weapon) => {
        const other = second.get(weapon.id)
        const own = { ...weapon, ...figures[weapon.name] }
        // The added profile takes the group of the weapon that it belongs to, and the copy keeps
        // the shared table entry unchanged.
        return other ? [own, { ...other, group: weapon.group }] : own
      }),
      ...(lackingWeapon ? [lackingWeapon] : []),
    ],
    ...(choices && { choices }),
    ...(actions && { actions: actions.length ? actions : undefined }),
  }
}
