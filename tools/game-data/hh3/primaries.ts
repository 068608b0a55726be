import type { HH3DetachmentDef, HH3SlotDef } from '@/hh3/data/records'

// Primary detachments that a Legion may choose instead of the usual one. The catalogues only describe their
// requirements in sentences.

const prime = (role: string, max: number): HH3SlotDef => ({ role, max, prime: true })

const OFFICERS: HH3SlotDef[] = [
  { role: 'High Command', max: 1 },
  { role: 'Command', max: 1 },
  prime('Command', 1),
]

const MOUNTED = [
  'Praetor',
  'Centurion',
  'Librarian',
  'Esoterist',
  'Legion Champion',
  'Chaplain',
  'Herald',
  'Siege Breaker',
  'Master Of Signals',
  'Forge Lord',
  'Primus Medicae',
  'Delegatus',
  'Caster Of Runes',
  'Diabolist',
  'Speaker Of The Dead',
  'Stormseer',
].map((officer) => `Mounted ${officer}`)

const PAID_FOR = 'The enemy gains 1 victory point when this unit is destroyed.'

const ROWS: Omit<HH3DetachmentDef, 'kind'>[] = [
  {
    id: 'pride-of-the-legion',
    name: 'Pride of the Legion',
    slots: [
      ...OFFICERS,
      { role: 'Retinue', max: 3 },
      { role: 'Elites', max: 4 },
      prime('Elites', 1),
      { role: 'Heavy Assault', max: 4 },
      prime('Heavy Assault', 1),
      { role: 'Heavy Transport', max: 1, per: { roles: ['Retinue', 'Elites', 'Heavy Assault'] } },
    ],
    terms: {
      effect:
        'Each Retinue, Elites or Heavy Assault slot that you fill brings a Heavy Transport slot. Units of this detachment may exchange Vanguard for Line (1). The army needs a Master of the Legion and gives the enemy 1 victory point for each unit of Elites or Heavy Assault that is destroyed. Beside it stand only Officer Cadres, Shock Assault, Heavy Support, a warlord with his court and transports as Lords of War. No prime advantage adds a slot.',
      beside: { 'officer-cadre': 0, 'shock-assault': 0, 'heavy-support': 0, warlord: 0, 'lord-of-war': 0 },
      lordsOf: 'Transport',
      needs: 'Master of the Legion',
      rules: [
        { name: 'Pride of the Legion', description: PAID_FOR, roles: ['Elites', 'Heavy Assault'] },
        {
          name: 'Vanguard or Line (1)',
          description: 'When you muster this unit, you may exchange its Vanguard for Line (1).',
          withRule: 'Vanguard',
        },
      ],
    },
  },
  {
    id: 'fury-of-the-ancients',
    name: 'Fury of the Ancients',
    slots: [...OFFICERS, { role: 'Retinue', max: 1 }, { role: 'War-engine', max: 8 }, prime('War-engine', 2)],
    terms: {
      effect:
        'Commanders and specialists come only if they have Battlesmith. The army gives the enemy 1 victory point for each War-engine unit that is destroyed. Beside it stand only Techmarine Covenants, Heavy Support and transports as Lords of War. Prime advantages add no slots but those for War-engines.',
      beside: { 'techmarine-covenant': 0, 'heavy-support': 0, 'lord-of-war': 0 },
      addedRoles: ['War-engine'],
      lordsOf: 'Transport',
      onlyWith: { rule: 'Battlesmith', subTypes: ['Command', 'Specialist'] },
      rules: [{ name: 'Fury of the Ancients', description: PAID_FOR, roles: ['War-engine'] }],
    },
  },
  {
    id: 'sky-hunter-phalanx',
    name: 'Sky-Hunter Phalanx',
    slots: [
      ...OFFICERS,
      { role: 'Retinue', max: 2, alsoFor: { legion: 'white-scars', units: ['Golden Keshig'] } },
      {
        role: 'Fast Attack',
        max: 8,
        alsoFor: { legion: 'white-scars', units: ['Kyzagan Assault Speeder'] },
      },
      prime('Fast Attack', 2),
    ],
    terms: {
      effect:
        'Every unit of the army has only models with the Antigrav or the Flyer sub-type, or begins the battle aboard a flying transport; any other is lost before it is deployed. White Scars may field Golden Keshig as Retinue and Kyzagan Assault Speeders as Fast Attack. Beside it stand only First Strike, Combat Pioneers and Lords of War. No prime advantage adds a slot.',
      never: [
        'Tarantula Battery',
        'Sabre',
        'Outrider Squadron',
        'Attack Bike Squadron',
        'Iron Circle Maniple',
      ],
      beside: { 'first-strike': 0, 'combat-pioneer': 0, 'lord-of-war': 0 },
    },
  },
  {
    id: 'armoured-spearhead',
    name: 'Armoured Spearhead',
    slots: [
      { role: 'High Command', max: 1, orWith: ['Decurion Magna'] },
      {
        role: 'Command',
        max: 3,
        orWith: ['Decurion Locus', 'Decurion Defensor', 'Decurion Sagittar', 'Decurion Lanius'],
      },
      { role: 'Support', max: 1 },
      { role: 'Armour', max: 10 },
    ],
    terms: {
      effect:
        'All vehicles of the army have Squadron Tactics. A tank with a Decurion can hold a Command slot, one with a Decurion Magna that of the High Command. Who is no vehicle comes only with Battlesmith, and nothing that never moves comes at all. Beside it stand only Armoured Support, Combat Pioneers, First Strike, Techmarine Covenants, Armoured Fists and Lords of War. No prime advantage adds a slot.',
      beside: {
        'armoured-support': 0,
        'combat-pioneer': 0,
        'first-strike': 0,
        'techmarine-covenant': 0,
        'armoured-fist': 0,
        'lord-of-war': 0,
      },
      onlyWith: { rule: 'Battlesmith', unlessType: 'Vehicle' },
      mobile: true,
      rules: [
        {
          name: 'Squadron Tactics',
          description:
            'While another model with this rule is within 6" of this one, add 2 to the repair rolls for it.',
          modelType: 'Vehicle',
        },
      ],
    },
  },
  {
    id: 'orbital-drop-assault',
    name: 'Orbital Drop Assault',
    slots: [
      ...OFFICERS,
      { role: 'Retinue', max: 1 },
      { role: 'Elites', max: 1 },
      prime('Elites', 1),
      { role: 'Troops', max: 1 },
      prime('Troops', 1),
      { role: 'Support', max: 2 },
      { role: 'Heavy Assault', max: 1 },
      prime('Heavy Assault', 1),
      {
        role: 'Transport',
        max: 1,
        per: { unitsBut: 'Vehicle' },
        orRole: 'Heavy Transport',
        restriction: 'Transport or Heavy Transport',
      },
    ],
    terms: {
      effect:
        'Each unit of the army that is no vehicle brings a slot for a Transport or a Heavy Transport. All units arrive by the Orbital Drop Protocols. Beside it stand only Tactical Support, one First Strike, Shock Assault, Heavy Support, a warlord with his court and Lords of War. No prime advantage adds a slot.',
      never: [
        'Rhino',
        'Damocles Command Rhino',
        'Land Raider Carrier',
        'Land Raider Achilles',
        'Spartan Assault Tank',
        'Spartan Prometheus Command Tank',
        'Araknae Quad Accelerator Platform',
        'Saturnine Dreadnought',
        'Kyzagan Assault Speeder',
        'Iron Circle Maniple',
        'Praetorian Command Squad On Scimitar Jetbikes',
        'Outrider Praetorian Command Squad',
        ...MOUNTED,
      ],
      beside: {
        'tactical-support': 0,
        'first-strike': 1,
        'shock-assault': 0,
        'heavy-support': 0,
        warlord: 0,
        'lord-of-war': 0,
      },
    },
  },
]

export const LEGION_PRIMARY_DETACHMENTS = ROWS.map(
  (row): HH3DetachmentDef => ({ ...row, kind: 'primary', gate: { astartes: true } }),
)
