import type { PrimaryBlock, PrimaryMission } from '@/w40k/data/missions'
import type {
  Datasheet,
  DatasheetAbility,
  Detachment,
  EditionId,
  ModelProfile,
  WeaponProfile,
} from '@/w40k/data/records'

/** One boxed force, played exactly as it comes. A further box is one more record in `PATROL_BOXES`. */
export interface CombatPatrol {
  /** Lower-case words joined by hyphens; its unit ids hold it too. */
  id: string
  edition: EditionId
  name: string
  /** The box's name in other languages, to recognise it in pasted lists. */
  names?: Readonly<Record<string, string>>
  factionId: string
  keyword: string
  detachment: Detachment
  units: Datasheet[]
  /** The contents in order: `count` units of `models` models each. */
  box: readonly { unitId: string; count: number; models: number }[]
  warlord: string
  /** `rule` names the faction's army rule that the box plays with. */
  factionAbilities: readonly { name: string; rule?: string }[]
  /** Units that begin in reserve, and the battle round from which they may arrive. */
  reserves?: readonly { unitId: string; fromRound: number }[]
  mission: { name: string; info: PrimaryMission }
}

// ---- Short forms for the tables below ----

type WeaponRow = [a: string, skill: string, s: string, ap: string, d: string, ...keywords: string[]]

const attacks = ([a, skill, s, ap, d, ...keywords]: WeaponRow) => ({ a, skill, s, ap, d, keywords })

const ranged = (name: string, range: string, ...row: WeaponRow): WeaponProfile => ({
  name,
  kind: 'ranged',
  range,
  ...attacks(row),
})
const melee = (name: string, ...row: WeaponRow): WeaponProfile => ({
  name,
  kind: 'melee',
  range: 'Melee',
  ...attacks(row),
})

type ProfileRow = [M: string, T: string, Sv: string, W: string, Ld: string, OC: string, base: string]

const profile = (label: string, [M, T, Sv, W, Ld, OC, base]: ProfileRow, InvSv?: string): ModelProfile => ({
  label,
  M,
  T,
  Sv,
  W,
  Ld,
  OC,
  base,
  ...(InvSv && { InvSv }),
})

const ability = (name: string, description = ''): DatasheetAbility => ({ name, description })

interface Sheet {
  role: string
  keywords: string[]
  profiles: ModelProfile[]
  /** Who stands in the unit, with what in hand. A profile of the same label is theirs. */
  models: [name: string, count: number, weapons: WeaponProfile[]][]
  abilities: DatasheetAbility[]
  attachTo?: string[]
  /** How many of these units are in the box: one, where nothing is said. */
  copies?: number
  /** The unit begins in reserve, and may arrive from this battle round on. */
  fromRound?: number
}

interface Box extends Pick<CombatPatrol, 'id' | 'names' | 'factionId' | 'mission'> {
  /** The box's detachment has it too, and its units have it for a keyword. */
  name: string
  /** As the cards print it. */
  faction: string
  armyRule: string
  detachment: Omit<Detachment, 'name' | 'dp'>
  sheets: Record<string, Sheet>
  warlord: string
}

/** Its datasheets are all at 0 points, each with the one loadout that is in the box. */
function patrol({ faction, armyRule, detachment, sheets, warlord, ...box }: Box): CombatPatrol {
  const unitId = (name: string) => `patrol11:${box.id}:${name.toLowerCase().replace(/[^a-z0-9]+/g, '-')}`
  const contents = Object.entries(sheets).map(([name, sheet]) => ({
    name,
    unitId: unitId(name),
    size: sheet.models.reduce((sum, [, count]) => sum + count, 0),
    ...sheet,
  }))
  const reserves = contents.flatMap(({ unitId, fromRound }) => (fromRound ? [{ unitId, fromRound }] : []))
  return {
    ...box,
    edition: '11e',
    name: `Training Patrol ${box.name}`,
    keyword: box.name,
    detachment: { name: box.name, dp: 1, ...detachment },
    units: contents.map(({ name, unitId, size, role, keywords, profiles, models, abilities, attachTo }) => ({
      id: unitId,
      name,
      role,
      points: 0,
      pricing: [{ models: size, points: 0 }],
      keywords: [...keywords, box.name],
      cardFactionKeywords: [faction],
      statlines: profiles,
      weapons: [...new Set(models.flatMap(([, , weapons]) => weapons))],
      // The army rule's text is the faction's.
      abilities: [ability(armyRule), ...abilities],
      ruleRefs: [armyRule],
      ...(attachTo && { attachTo }),
      composition: {
        models: models.map(([model, count, fixedWeapons]) => ({
          name: model,
          min: count,
          max: count,
          fixedWeapons,
          weaponGroups: [],
        })),
      },
    })),
    box: contents.map(({ unitId, copies = 1, size }) => ({ unitId, count: copies, models: size })),
    warlord: unitId(warlord),
    factionAbilities: [{ name: armyRule, rule: armyRule }],
    ...(reserves.length && { reserves }),
  }
}

/** A mission that scores in one way, from the second battle round on. */
const mission = (name: string, block: Omit<PrimaryBlock, 'round' | 'rounds'>): CombatPatrol['mission'] => ({
  name,
  info: {
    perTurnCap: 15,
    blocks: [{ round: 'Second battle round onwards', rounds: [2, 3, 4, 5], ...block }],
  },
})

const LEADER = ability('Leader', 'This model can lead any one of these units:')

// ---- Silent Vigil ----

const silentVigil = patrol({
  id: 'silent-vigil',
  name: 'Silent Vigil',
  names: {
    de: 'Übungspatrouille Stille Wacht',
    fr: "Patrouille d'entraînement Veille silencieuse",
    es: 'Patrulla de entrenamiento Vigilia silenciosa',
    it: 'Pattuglia di addestramento Veglia silenziosa',
  },
  factionId: 'necrons',
  faction: 'Necrons',
  armyRule: 'Reanimation Protocols',
  detachment: {
    rules: [
      {
        name: 'Unmoved Sentries',
        description:
          'While a SILENT VIGIL unit from your army stands on an objective that you control, its models do not lose more than one wound to each failed save against a weapon of Damage 2.',
      },
    ],
    enhancements: [
      {
        name: 'Warding Sigil',
        points: 0,
        restrictedTo: ['overlord'],
        text: 'Overlord model only. While the bearer leads a unit, that unit has the Feel No Pain 6+ ability.',
      },
      {
        name: 'Patient Eye',
        points: 0,
        restrictedTo: ['overlord'],
        text: 'Overlord model only. Once per battle, one unit within 6" of the bearer may shoot again with one of its models after it has shot.',
      },
    ],
    stratagems: [
      {
        name: 'Close Ranks',
        cost: 1,
        category: 'Battle Tactic',
        turn: 'opponent',
        when: "Your opponent's Shooting phase, just after an enemy unit has chosen its targets.",
        target: 'One NECRON WARRIORS unit from your army that is one of those targets.',
        effect: 'Until the end of the phase, your unit has the Benefit of Cover.',
        appliesTo: { keywords: ['Necron Warriors'] },
      },
    ],
  },
  sheets: {
    Overlord: {
      role: 'Character',
      keywords: ['Infantry', 'Character', 'Noble', 'Overlord'],
      profiles: [profile('Overlord', ['5"', '5', '2+', '6', '6+', '1', '40mm'], '4+')],
      models: [
        [
          'Overlord',
          1,
          [
            ranged('Staff of light', '18"', '3', '2+', '5', '-2', '1'),
            melee('Staff of light', '4', '2+', '5', '-2', '1'),
          ],
        ],
      ],
      abilities: [
        LEADER,
        ability(
          'Implacable Resilience',
          'Every attack that hurts this model does 1 damage less, but never less than 1.',
        ),
      ],
      attachTo: ['Necron Warriors'],
    },
    'Necron Warriors': {
      role: 'Battleline',
      keywords: ['Infantry', 'Battleline', 'Necron Warriors'],
      profiles: [profile('Necron Warrior', ['5"', '4', '4+', '1', '7+', '2', '32mm'])],
      models: [
        [
          'Necron Warrior',
          10,
          [
            ranged('Gauss flayer', '24"', '1', '4+', '4', '0', '1', 'Lethal Hits', 'Rapid Fire 1'),
            melee('Close combat weapon', '1', '4+', '4', '0', '1'),
          ],
        ],
      ],
      abilities: [
        ability(
          'Their Number is Legion',
          'You may re-roll the dice that tells how many wounds this unit reanimates.',
        ),
      ],
    },
    'Canoptek Scarab Swarms': {
      role: 'Swarm',
      keywords: ['Swarm', 'Fly', 'Canoptek', 'Scarab Swarms'],
      profiles: [profile('Canoptek Scarab Swarm', ['10"', '2', '6+', '4', '8+', '0', '40mm'])],
      models: [
        ['Canoptek Scarab Swarm', 3, [melee('Feeder mandibles', '6', '5+', '2', '0', '1', 'Lethal Hits')]],
      ],
      abilities: [
        ability(
          'Chittering Swarm',
          'Enemy models in a unit that fights this one have an Objective Control 1 lower, but never lower than 1.',
        ),
      ],
    },
    'Skorpekh Destroyers': {
      role: 'Infantry',
      keywords: ['Infantry', 'Destroyer Cult', 'Skorpekh Destroyers'],
      profiles: [profile('Skorpekh Destroyer', ['8"', '6', '3+', '3', '7+', '2', '50mm'])],
      models: [['Skorpekh Destroyer', 3, [melee('Skorpekh hyperphase weapons', '4', '3+', '7', '-2', '2')]]],
      abilities: [
        ability('Whirling Onslaught', 'In a turn in which this unit charged, you may re-roll its Hit rolls.'),
      ],
    },
  },
  warlord: 'Overlord',
  mission: mission('Keep the Vigil', {
    timing: 'command',
    when: 'End of your Command phase',
    r5Turn: true,
    lines: [
      { text: 'You control one or more objectives.', vp: 5 },
      { text: 'You control two or more objectives.', vp: 5 },
      { text: 'You control more objectives than your opponent.', vp: 5 },
    ],
  }),
})

// ---- Dusk Wardens ----

const duskWardens = patrol({
  id: 'dusk-wardens',
  name: 'Dusk Wardens',
  names: {
    de: 'Übungspatrouille Dämmerwächter',
    fr: "Patrouille d'entraînement Gardiens du crépuscule",
    es: 'Patrulla de entrenamiento Guardianes del ocaso',
    it: 'Pattuglia di addestramento Guardiani del crepuscolo',
  },
  factionId: 'necrons',
  faction: 'Necrons',
  armyRule: 'Reanimation Protocols',
  detachment: {
    rules: [
      {
        name: 'Measured Volleys',
        description:
          'A DUSK WARDENS unit from your army that did not move this turn may re-roll Hit rolls of 1 when it shoots.',
      },
    ],
    enhancements: [
      {
        name: 'Lantern of the Last Hour',
        points: 0,
        restrictedTo: ['royal warden'],
        text: 'Royal Warden model only. Enemy units within 12" of the bearer do not have the Benefit of Cover.',
      },
      {
        name: 'Marching Orders',
        points: 0,
        restrictedTo: ['royal warden'],
        text: 'Royal Warden model only. Models in the unit that the bearer leads move 1" further.',
      },
    ],
    stratagems: [
      {
        name: 'Fading Light',
        cost: 1,
        category: 'Strategic Ploy',
        turn: 'your',
        when: 'Your Shooting phase, just after a unit from your army has shot.',
        target: 'That unit, when it is a TOMB BLADES unit.',
        effect: 'Your unit may make a Normal move of up to 6". It cannot charge this turn.',
        appliesTo: { keywords: ['Tomb Blades'] },
      },
    ],
  },
  sheets: {
    'Royal Warden': {
      role: 'Character',
      keywords: ['Infantry', 'Character', 'Royal Warden'],
      profiles: [profile('Royal Warden', ['5"', '5', '3+', '4', '6+', '1', '32mm'])],
      models: [
        [
          'Royal Warden',
          1,
          [
            ranged('Relic gauss blaster', '24"', '2', '3+', '5', '-1', '2', 'Lethal Hits', 'Rapid Fire 2'),
            melee('Close combat weapon', '4', '3+', '5', '0', '1'),
          ],
        ],
      ],
      abilities: [
        LEADER,
        ability(
          'Adaptive Strategy',
          "This model's unit may shoot and charge in a turn in which it Fell Back.",
        ),
      ],
      attachTo: ['Immortals'],
    },
    Immortals: {
      role: 'Battleline',
      keywords: ['Infantry', 'Battleline', 'Immortals'],
      profiles: [profile('Immortal', ['5"', '5', '3+', '1', '7+', '2', '32mm'])],
      models: [
        [
          'Immortal',
          5,
          [
            ranged('Gauss blaster', '24"', '2', '3+', '5', '-1', '1', 'Lethal Hits'),
            melee('Close combat weapon', '2', '3+', '4', '0', '1'),
          ],
        ],
      ],
      abilities: [
        ability(
          'Implacable Eradication',
          'This unit may re-roll Wound rolls of 1, and all Wound rolls against a unit on an objective.',
        ),
      ],
      copies: 2,
    },
    'Tomb Blades': {
      role: 'Mounted',
      keywords: ['Mounted', 'Fly', 'Tomb Blades'],
      profiles: [profile('Tomb Blade', ['12"', '5', '4+', '2', '7+', '2', '32mm flying base'])],
      models: [
        [
          'Tomb Blade',
          3,
          [
            ranged('Twin gauss blaster', '24"', '2', '3+', '5', '-1', '1', 'Lethal Hits', 'Twin-linked'),
            melee('Close combat weapon', '1', '4+', '4', '0', '1'),
          ],
        ],
      ],
      abilities: [ability('Out of the Dusk', 'This unit begins the battle in reserve.')],
      fromRound: 2,
    },
  },
  warlord: 'Royal Warden',
  mission: mission('Close the Gates', {
    timing: 'turn',
    when: 'End of your turn',
    lines: [
      { text: 'Each objective that you control outside your deployment zone.', vp: 4, per: true },
      { text: 'No enemy unit is within your deployment zone.', vp: 3 },
    ],
  }),
})

// ---- Rustfang Mob ----

const slugga = ranged('Slugga', '12"', '1', '5+', '4', '0', '1', 'Close-quarters')
const choppa = melee('Choppa', '3', '3+', '4', '-1', '1')
const powerKlaw = melee('Power klaw', '3', '4+', '9', '-2', '2')

const rustfangMob = patrol({
  id: 'rustfang-mob',
  name: 'Rustfang Mob',
  names: {
    de: 'Übungspatrouille Rostzahnmob',
    fr: "Patrouille d'entraînement Bande de Croc-Rouillé",
    es: 'Patrulla de entrenamiento Peña Colmilloxidado',
    it: 'Pattuglia di addestramento Banda Zannaruggine',
  },
  factionId: 'orks',
  faction: 'Orks',
  armyRule: 'Waaagh!',
  detachment: {
    rules: [
      {
        name: 'First In',
        description:
          'Add 1 to the Charge rolls of RUSTFANG MOB units from your army that charge a unit on an objective.',
      },
    ],
    enhancements: [
      {
        name: 'Loudest Voice',
        points: 0,
        restrictedTo: ['warboss'],
        text: 'Warboss model only. Units from your army within 6" of the bearer may re-roll Battle-shock tests.',
      },
      {
        name: 'Bolted-on Plates',
        points: 0,
        restrictedTo: ['warboss'],
        text: 'Warboss model only. The bearer has one wound more.',
        statMods: [{ statDelta: { W: 1 }, bearerOnly: true }],
      },
    ],
    stratagems: [
      {
        name: 'Over the Scrap',
        cost: 1,
        category: 'Battle Tactic',
        turn: 'your',
        when: 'Your Charge phase.',
        target: 'One STORMBOYZ unit from your army that has not charged this phase.',
        effect: 'Your unit may re-roll its Charge roll.',
        appliesTo: { keywords: ['Stormboyz'] },
      },
    ],
  },
  sheets: {
    Warboss: {
      role: 'Character',
      keywords: ['Infantry', 'Character', 'Grenades', 'Warboss'],
      profiles: [profile('Warboss', ['6"', '5', '4+', '6', '6+', '1', '40mm'], '5+')],
      models: [
        [
          'Warboss',
          1,
          [
            ranged('Twin slugga', '12"', '2', '5+', '4', '0', '1', 'Pistol', 'Twin-linked'),
            melee('Power klaw', '4', '3+', '10', '-2', '2'),
          ],
        ],
      ],
      abilities: [
        LEADER,
        ability(
          'Might is Right',
          'While this model leads a unit, add 1 to the Hit rolls of its melee attacks.',
        ),
      ],
      attachTo: ['Boyz'],
    },
    Boyz: {
      role: 'Battleline',
      keywords: ['Infantry', 'Battleline', 'Mob', 'Grenades', 'Boyz'],
      profiles: [
        profile('Boss Nob', ['6"', '5', '5+', '2', '7+', '2', '32mm']),
        profile('Boy', ['6"', '5', '5+', '1', '7+', '2', '32mm']),
      ],
      models: [
        ['Boss Nob', 1, [slugga, powerKlaw]],
        ['Boy', 9, [slugga, choppa]],
      ],
      abilities: [
        ability(
          'Get Da Good Bitz',
          'An objective that this unit controls at the end of your Command phase stays yours until your opponent takes it.',
        ),
      ],
    },
    Stormboyz: {
      role: 'Infantry',
      keywords: ['Infantry', 'Jump Pack', 'Fly', 'Grenades', 'Stormboyz'],
      profiles: [
        profile('Boss Nob', ['12"', '5', '5+', '2', '7+', '1', '32mm']),
        profile('Stormboy', ['12"', '5', '5+', '1', '7+', '1', '32mm']),
      ],
      models: [
        ['Boss Nob', 1, [slugga, powerKlaw]],
        ['Stormboy', 4, [slugga, choppa]],
      ],
      abilities: [
        ability('Full Throttle', 'This unit may charge in a turn in which it Advanced or Fell Back.'),
      ],
    },
    Deffkoptas: {
      role: 'Vehicle',
      keywords: ['Vehicle', 'Fly', 'Grenades', 'Speed Freeks', 'Deffkoptas'],
      profiles: [profile('Deffkopta', ['12"', '6', '4+', '4', '7+', '2', '75 x 42mm'], '6+')],
      models: [
        [
          'Deffkopta',
          3,
          [
            ranged('Kopta rokkits', '24"', 'D3', '5+', '9', '-2', '3', 'Blast', 'Twin-linked'),
            slugga,
            melee("Spinnin' blades", '6', '3+', '5', '0', '1'),
          ],
        ],
      ],
      abilities: [ability('Deep Strike')],
      fromRound: 2,
    },
  },
  warlord: 'Warboss',
  mission: mission('Take Their Scrap', {
    timing: 'turn',
    when: 'End of your turn',
    lines: [
      { text: 'Each enemy unit destroyed this turn.', vp: 4, per: true },
      { text: "You control an objective in your opponent's deployment zone.", vp: 6 },
    ],
  }),
})

export const PATROL_BOXES: readonly CombatPatrol[] = [silentVigil, duskWardens, rustfangMob]
