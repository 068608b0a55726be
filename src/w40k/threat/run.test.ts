import { beforeEach, describe, expect, test, vi } from 'vitest'
import { seededRandom } from '@/basics/seededRandom'
import type { SideSetup, ThreatSituation } from '@/prefs/threatMemory'
import type { Datasheet, Detachment, Stratagem } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { datasheet } from '@/w40k/data/testing'
import { crusadeCard, entry, list } from '@/w40k/lists/testing'
import { compareAttackers, togetherView } from './compare'
import { CUSTOM_FX, toggleCustomFx } from './customFx'
import { mean } from './dice/distributions'
import { overwatchRoll } from './firing'
import { tapStratToggle } from './offers'
import type { EffectSpec, RuleEffect, StratagemEffect, ThreatPhase } from './records'
import { attackResultFingerprint, runThreat, type ThreatRun, togglesKey } from './run'
import { resolveSide, type ThreatSide } from './sides'
import { blankSide, blankThreatState } from './state'

/** The mocked effects of units, stratagems and detachments. Set them before making the sides of a test. */
const said = vi.hoisted(() => ({
  units: new Map<string, RuleEffect[]>(),
  stratagems: new Map<string, Partial<StratagemEffect>>(),
  detachments: [] as RuleEffect[],
}))
vi.mock('./effects/lookups', async (actual) => ({
  ...(await actual<typeof import('./effects/lookups')>()),
  unitFxFor: () => [],
  parsedUnitFx: (_: string, { name }: Datasheet) => said.units.get(name) ?? [],
  armyFxFor: () => [],
  enhancementFx: () => [],
  supportFxFor: () => [],
  enhancementSupportFx: () => [],
  detRulesFor: () => said.detachments,
  stratagemFx: (_: string, { name }: Stratagem) => ({
    specs: [],
    coverage: 'full',
    unparsed: [],
    phases: ['shooting', 'fight'],
    ...said.stratagems.get(name),
  }),
}))

beforeEach(() => {
  said.units.clear()
  said.stratagems.clear()
  said.detachments = []
})

const idOf = (faction: string, name: string) =>
  getFactionData('11e', faction)!.units.find((unit) => unit.name === name)!.id

const picked = (faction: string, name: string, more: Partial<SideSetup> = {}): SideSetup => ({
  ...blankSide(),
  factionId: faction,
  unitId: idOf(faction, name),
  ...more,
})

/** Numbers the detachment names, so that each side is a new force instead of one from the cache. */
let fresh = 0
const side = (faction: string, name: string, more: Partial<SideSetup> = {}): ThreatSide =>
  resolveSide(picked(faction, name, { detachmentNames: [`none ${fresh++}`], ...more }), [], '11e')!.side

const shoot = (attacker: ThreatSide, defender: ThreatSide, situation: ThreatSituation = {}) =>
  runThreat(attacker, defender, 'shooting', situation)

const attack = (change: Partial<EffectSpec>): EffectSpec => ({ side: 'attack', assumes: [], ...change })
const defense = (change: Partial<EffectSpec>): EffectSpec => ({ side: 'defense', assumes: [], ...change })
const rule = (label: string, specs: EffectSpec[], more: Partial<RuleEffect> = {}): RuleEffect => ({
  label,
  ruleName: label,
  specs,
  ...more,
})
const toggle = (run: ThreatRun, name: string) =>
  [...run.attackerToggles, ...run.defenderToggles, ...run.attackerCustom, ...run.defenderCustom].find(
    (row) => row.name === name,
  )

describe('units from the game data', () => {
  test('Necron Warriors deal an average of 1.85 damage to Intercessors in the open, and 1.48 in cover', () => {
    const warriors = side('necrons', 'Necron Warriors')
    const target = side('space-marines', 'Intercessor Squad')
    const open = shoot(warriors, target, { halfRange: true })
    expect(open.result!.expEffectiveDamage).toBeCloseTo(1.851852, 5)
    expect(open.trail[0]).toContain(
      'hits on 4+ | wounds T5 on 5+ | save 3+ | average damage 1.0 | Lethal crits',
    )
    const covered = shoot(warriors, target, { halfRange: true, defenderInCover: true })
    expect(covered.result!.expEffectiveDamage).toBeCloseTo(1.481481, 5)
    expect(covered.trail[0]).toContain('hits on 5+ (BS 4+, cover -1 BS)')
  })

  test('a unit has the PSYKER keyword of one of its models only while that model is in the unit', () => {
    const greyfax = side('imperial-agents', 'Inquisitor Greyfax')
    const stake = (seekers: number) => {
      const comp = { counts: { 'Way Seeker': seekers }, weapons: {} }
      return shoot(greyfax, side('aeldari', 'Corsair Voidscarred', { tierIndex: 1, comp })).trail[1]
    }
    expect(stake(1)).toContain('critical wounds on 2+')
    expect(stake(0)).not.toContain('critical wounds')
  })

  test('when Terminators fight Boyz, the Nob is hit last', () => {
    const run = runThreat(side('space-marines', 'Terminator Squad'), side('orks', 'Boyz'), 'fight', {})
    expect(run.result!.expEffectiveDamage).toBeCloseTo(6.730773, 5)
    expect(run.result!.expModelsSlain).toBeCloseTo(6.589241, 5)
    expect(run.math[0]!.defender.woundTrack).toEqual([1, 1, 1, 1, 1, 1, 1, 1, 1, 3])
  })

  test.each([
    ['imperial-knights', 'Knight Gallant'],
    ['world-eaters', 'Goremongers'],
  ])('a model fights with one of its melee weapons: %s, %s', (faction, name) => {
    const fought = (more: Partial<SideSetup> = {}) =>
      runThreat(side(faction, name, more), side('orks', 'Boyz'), 'fight', {}).profiles
    const inUse = (profiles: ReturnType<typeof fought>) =>
      profiles.flatMap(({ enabled, input }) => (enabled ? [input.name] : []))
    const [own, ...others] = inUse(fought())
    expect(others).toEqual([])
    const other = fought().find(({ enabled }) => !enabled)!.input.name
    expect(other).not.toBe(own)
    expect(inUse(fought({ enabledWeapons: [other] }))).toEqual([other])
  })

  test('a model with a special melee weapon doesn’t also use the standard weapon of its unit', () => {
    const counts = (more: Partial<SideSetup> = {}) =>
      runThreat(side('aeldari', 'Striking Scorpions', more), side('orks', 'Boyz'), 'fight', {}).math.map(
        ({ input }) => [input.name, input.count],
      )
    expect(counts()).toEqual([
      ['Scorpion chainsword', 4],
      ["Scorpion's claw", 1],
    ])
    expect(counts({ disabledWeapons: ["Scorpion's claw"] })).toEqual([['Scorpion chainsword', 5]])
  })

  test('a model shoots with either its pistols or its other weapons, as the player chooses, but a vehicle with all of them', () => {
    const fired = (faction: string, name: string, more: Partial<SideSetup> = {}) =>
      shoot(side(faction, name, more), side('orks', 'Boyz')).math.map(({ input }) => [
        input.count,
        input.name,
      ])
    const squad = (more?: Partial<SideSetup>) => fired('chaos-space-marines', 'Nemesis Claw', more)
    expect(squad()).toEqual([
      [1, 'Bolt pistol'],
      [4, 'Boltgun'],
    ])
    expect(squad({ enabledWeapons: ['Bolt pistol'] })).toEqual([[5, 'Bolt pistol']])
    expect(squad({ disabledWeapons: ['Boltgun'] })).toEqual([[5, 'Bolt pistol']])
    const gift = { enhancementName: 'Da Gobshot Thunderbuss', enhancementDetachment: 'Brute Bosses' }
    expect(fired('orks', 'Bigboss', { detachmentNames: ['Brute Bosses'], ...gift })).toEqual([
      [1, 'Da Gobshot Thunderbuss'],
    ])
    const walkers = fired('adepta-sororitas', 'Paragon Warsuits').map(([, name]) => name)
    expect(walkers).toEqual(expect.arrayContaining(['Bolt pistol', 'Heavy bolter']))
  })

  test.each<[string, string, ThreatSituation, string]>([
    ['space-marines', 'Intercessor Squad', { advanced: true }, '➤ Bolt rifle - saturation'],
    ['orks', 'Meganobz', { engaged: true }, '➤ Kustom shoota - point blank'],
  ])('a weapon fires in the mode that is allowed: %s, %s', (faction, name, situation, mode) => {
    const { math } = shoot(side(faction, name), side('orks', 'Boyz'), situation)
    expect(math.map(({ input }) => input.name)).toEqual([mode])
  })

  test('Overwatch hits only on sixes, without re-rolls and Critical Hits', () => {
    const customFx = ['rrhitf', 'crith5', 'sus1', 'lethal']
    const squad = { tierIndex: 1, disabledWeapons: ['Bolt pistol'], customFx }
    const intercessors = side('space-marines', 'Intercessor Squad', squad)
    const run = shoot(intercessors, side('space-marines', 'Intercessor Squad'), { overwatch: true })
    expect(run.math.map(({ input }) => [input.count, input.skill])).toEqual([[10, 3]])
    expect(run.result!.expEffectiveDamage).toBeCloseTo(1.111111, 4)
    expect(run.trail[0]).not.toMatch(/crit/i)
  })

  test.each([
    ['leagues-of-votann', 'Ironkin Steeljacks with Heavy Volkanite Disintegrators', 5, 4],
    ['necrons', 'Hexmark Destroyer', 2, 2],
    ['space-marines', 'Firestrike Servo-turrets', 4, 2],
    ['space-marines', 'Tarantula Sentry Battery', 4, 3],
    ['tau-empire', 'Drone Sentry Turret', 5, 5],
    ['aeldari', 'Firestorm', 6, 3],
  ])(
    'Overwatch uses the Hit roll from the unit’s datasheet, even against a target in cover: %s, %s',
    (faction, name, roll, skill) => {
      const covered = { overwatch: true, defenderInCover: true }
      const { trail, assumptions } = shoot(side(faction, name), side('orks', 'Boyz'), covered)
      expect(trail[0]).toContain(`hits on ${roll}+ (BS ${skill}+`)
      expect(assumptions[0]).toContain(`unmodified ${roll}`)
    },
  )

  test.each([
    ['When this unit fires with the Fire Overwatch Stratagem, unmodified Hit rolls of 4+ score hits.', 4],
    ['With the Fire Overwatch Stratagem this unit hits on unmodified rolls of 5+, and on 4+ near you.', 5],
    ['The Fire Overwatch Stratagem costs 0CP for this unit. It hits on 3+.', 6],
  ])('the Overwatch roll is read from the words of either edition: %s', (description, roll) => {
    const view = { units: [datasheet('Turret', { abilities: [{ name: '', description }] })] }
    expect(overwatchRoll({ view, effects: [] })).toBe(roll)
    expect(overwatchRoll({ view, effects: [{ specs: [attack({ overwatchOn: 2 })] }] })).toBe(2)
  })

  test('the assumptions say how far away a Conversion weapon’s target must be for its Critical Hits', () => {
    const fortress = side('leagues-of-votann', 'Hekaton Land Fortress', {
      comp: { counts: {}, weapons: { 'Hekaton Land Fortress': { 'SP heavy conversion beamer': 1 } } },
    })
    const far = (attacker: ThreatSide) =>
      shoot(attacker, side('orks', 'Boyz'), { beyond12: true }).assumptions
    const beyond12 = 'target more than 12" away'
    expect(far(fortress)).toEqual([beyond12, 'Conversion: target more than 18" away'])
    expect(far(side('leagues-of-votann', 'Hekaton Land Fortress'))).toEqual([beyond12])
  })

  test.each([
    ['infantry', 'orks', 'Big Mek', 1 / 3],
    ['a vehicle', 'genestealer-cults', 'Goliath Truck', 1],
  ])(
    'failed hazard rolls damage the attacker, but less with a modifier or a re-roll: %s',
    (_, faction, name, wounds) => {
      const damage = () =>
        shoot(side(faction, name), side('space-marines', 'Intercessor Squad')).expSelfDamage
      expect(damage()).toBeCloseTo(wounds, 6)
      said.units.set(name, [rule('Rites', [attack({ hazardMod: 1 })], { auto: true })])
      expect(damage()).toBeCloseTo(wounds / 2, 6)
      said.units.set(name, [rule('Rites', [attack({ rerollHazard: true })], { auto: true })])
      expect(damage()).toBeCloseTo(wounds / 3, 6)
    },
  )

  test('an Anti keyword also works against the target’s faction keywords', () => {
    const daemonifuge = side('adepta-sororitas', 'Daemonifuge')
    const critical = (target: ThreatSide) =>
      runThreat(daemonifuge, target, 'fight', {}).math.map(({ input }) => input.critWoundOn ?? 6)
    expect(critical(side('death-guard', 'Plague Marines'))).toContain(2)
    expect(critical(side('necrons', 'Necron Warriors'))).not.toContain(2)
  })

  test('a siege tank fires its cannon while engaged without a penalty, and its rule changes nothing at other times', () => {
    said.units.set('Leman Russ Demolisher', [
      rule('Siege', [attack({ firesWhileEngaged: true, loseKeywords: ['BLAST'] })], { auto: true }),
    ])
    const fired = (situation: ThreatSituation) => {
      const tank = side('astra-militarum', 'Leman Russ Demolisher')
      const { math } = shoot(tank, side('necrons', 'Necron Warriors'), situation)
      return math.map(({ input }) => [input.name, input.hitMod ?? 0, mean(input.attacks)])
    }
    expect(fired({ engaged: true })).toEqual([
      ['Demolisher battle cannon', 0, 4.5],
      ['Lascannon', 0, 1],
    ])
    expect(fired({})).toContainEqual(['Demolisher battle cannon', 0, 6.5])
  })

  test('an engaged vehicle fires no Blast weapon, hits worse with the others, and uses pistols as usual', () => {
    const target = side('necrons', 'Necron Warriors')
    const rows = (situation: ThreatSituation) =>
      new Map(
        shoot(side('astra-militarum', 'Leman Russ Battle Tank'), target, situation).profiles.map((row) => [
          row.display.weapon.name,
          row,
        ]),
      )
    const engaged = [...rows({ engaged: true }).values()]
    for (const { blocked, printedKeywords, input } of engaged) {
      if (printedKeywords.includes('Blast')) expect(blocked).toBe('[BLAST] cannot target an engaged unit')
      else expect(input.hitMod ?? 0).toBe(printedKeywords.includes('Pistol') ? 0 : -1)
    }
    expect(engaged.some(({ blocked }) => blocked)).toBe(true)
    const moved = [...rows({ engaged: true, advanced: true }).values()].map(({ blocked }) => blocked)
    expect(new Set(moved)).toEqual(new Set(['no shooting type allows firing while engaged after advancing']))
  })
})

test('a conditional Feel No Pain isn’t listed as left out once an effect applies it', () => {
  const held = 'conditional Feel No Pain 5+ (Guardian Organism) not auto-applied'
  const notes = () =>
    shoot(side('space-marines', 'Intercessor Squad'), side('tyranids', 'Tyrant Guard')).defender.notes
  expect(notes()).toEqual([held])
  said.units.set('Tyrant Guard', [rule('Guardian Organism', [defense({ fnp: 5 })], { auto: true })])
  expect(notes()).toEqual([])
})

test('a chosen leader brings its squad, and is attacked last', () => {
  const ids = { squad: idOf('genestealer-cults', 'Acolyte Hybrids with Autopistols') }
  const leader = entry('leader', {
    unitId: idOf('genestealer-cults', 'Clamavus'),
    name: 'Clamavus',
    attachedToUid: 'squad',
  })
  const squad = entry('squad', { unitId: ids.squad, name: 'Acolytes' })
  const cult = list([leader, squad], { factionId: 'genestealer-cults' })
  const chosen = { ...blankSide(), source: 'roster' as const, rosterId: cult.id, unitUid: 'leader' }
  const resolved = resolveSide(chosen, [cult], '11e')!
  expect(resolved.side.force.units.map(({ unit }) => unit.id)).toEqual([ids.squad, leader.unitId])
  expect(resolved.label).toBe('Acolyte Hybrids with Autopistols + Clamavus')
  const run = shoot(side('necrons', 'Necron Warriors'), resolved.side)
  const { toughness, woundTrack } = run.math[0]!.defender
  expect([toughness, woundTrack.at(-1), woundTrack[0]]).toEqual([4, 3, 1])
  expect(run.defender.notes).toEqual(['Clamavus is T3: the Bodyguard T4 is used (attached-unit rule)'])
})

describe('effects', () => {
  const warriors = 'Necron Warriors'
  const target = () => side('space-marines', 'Intercessor Squad')

  test('a bonus that the list’s figures already include isn’t added again', () => {
    const detachmentNames = ['Cursed Legion']
    const destroyers = 'Skorpekh Destroyers'
    const strengths = () =>
      runThreat(side('necrons', destroyers, { detachmentNames }), target(), 'fight', {}).math.map(
        ({ input }) => input.strength,
      )
    const before = strengths()
    said.units.set(destroyers, [rule('Cold Fervour', [attack({ strengthDelta: 2 })], { auto: true })])
    expect(getFactionData('11e', 'necrons')!.detachments!.map(({ name }) => name)).toContain('Cursed Legion')
    expect(strengths()).toEqual(before)
  })

  test('cover makes hits harder even if the list shows a leader’s bonus to Hit rolls as a better skill', () => {
    const cult = list(
      [
        entry('squad', { unitId: 'neophyte-hybrids' }),
        entry('leader', { unitId: 'primus', attachedToUid: 'squad' }),
      ],
      { factionId: 'genestealer-cults' },
    )
    said.units.set('Primus', [rule('Cult Demagogue', [attack({ hitMod: 1 })], { auto: true })])
    const setup: SideSetup = { ...blankSide(), source: 'roster', rosterId: cult.id, unitUid: 'squad' }
    const hits = (situation: ThreatSituation) =>
      shoot(resolveSide(setup, [cult], '11e')!.side, target(), situation).trail[0]
    expect(hits({})).toContain('hits on 3+ (BS 4+, +1 to the roll)')
    expect(hits({ defenderInCover: true })).toContain('hits on 4+ (BS 4+, cover -1 BS, +1 to the roll)')
  })

  test('a Crusade bonus to the skill adds to a leader’s bonus to Hit rolls, though the list shows 2+ at best', () => {
    const crusade = crusadeCard({
      honours: [{ kind: 'weapon-mod', weapon: 'Boltgun', mods: ['Finely Balanced'] }],
    })
    const legion = list(
      [
        entry('squad', { unitId: 'legionaries', crusade }),
        entry('leader', { unitId: 'exalted-champion', attachedToUid: 'squad' }),
      ],
      { factionId: 'chaos-space-marines' },
    )
    said.units.set('Exalted Champion', [rule('Dark Champion', [attack({ hitMod: 1 })], { auto: true })])
    const setup: SideSetup = { ...blankSide(), source: 'roster', rosterId: legion.id, unitUid: 'squad' }
    const { trail } = shoot(resolveSide(setup, [legion], '11e')!.side, target(), { defenderInCover: true })
    const hits = trail.map((line) => line.split(' | ')[1])
    expect(hits).toContain('hits on 3+ (BS 3+, cover -1 BS, +1 to the roll)')
    expect(hits).toContain('hits on 2+ (BS 2+, cover -1 BS, +1 to the roll)')
  })

  test('a defence against certain weapons does not count against others', () => {
    const tough = defense({ defWoundMod: -1, weaponIf: { strengthGtToughness: true } })
    said.units.set('Tzaangors', [rule('Sturdy', [tough], { auto: true })])
    const damage = (customFx: string[]) =>
      shoot(side('necrons', warriors, { customFx }), side('thousand-sons', 'Tzaangors')).result!
        .expEffectiveDamage
    const plain = damage([])
    const stronger = damage(['str+1'])
    said.units.clear()
    expect(damage([])).toBeCloseTo(plain, 12)
    expect(damage(['str+1'])).toBeGreaterThan(stronger)
  })

  test('a Feel No Pain against psychic attacks doesn’t replace a better general one', () => {
    said.units.set('Intercessor Squad', [
      rule('Endure', [defense({ fnp: 4 }), defense({ fnpVsPsychic: 5 })], { auto: true }),
    ])
    const psyker = side('thousand-sons', 'Rubric Marines', { customFx: ['hit+1'] })
    const guarded = shoot(psyker, target())
    expect(guarded.math.some(({ psychic }) => psychic)).toBe(true)
    said.units.set('Intercessor Squad', [rule('Endure', [defense({ fnp: 4 })], { auto: true })])
    expect(shoot(psyker, target()).result!.expEffectiveDamage).toBeCloseTo(
      guarded.result!.expEffectiveDamage,
      12,
    )
  })

  test('a rule for OFFICER models doesn’t affect other models of their unit', () => {
    const officers = { auto: true, memberScoped: true, appliesTo: { keywords: ['OFFICER'] } }
    said.units.set('Cadian Command Squad', [rule('Guarded', [defense({ fnp: 4 })], officers)])
    const { math } = shoot(side('necrons', warriors), side('astra-militarum', 'Cadian Command Squad'))
    const { perModel, woundTrack } = math[0]!.defender
    expect(perModel!.map(({ fnp }) => fnp === 4)).toEqual(woundTrack.map((wounds) => wounds === 3))
  })

  test('a character can protect the other characters of its unit but not itself, and loses only its own invulnerable save', () => {
    const faction = 'space-marines'
    const squad = entry('squad', { unitId: idOf(faction, 'Intercessor Squad') })
    const led = ['Captain', 'Lieutenant'].map((name) =>
      entry(name, { unitId: idOf(faction, name), attachedToUid: 'squad' }),
    )
    const army = list([squad, ...led], { factionId: faction })
    const chosen = { ...blankSide(), source: 'roster' as const, rosterId: army.id, unitUid: 'squad' }
    const others = { memberScoped: true, ownerExcluded: true, appliesTo: { keywords: ['CHARACTER'] } }
    said.units.set('Captain', [
      rule('Bodyguard', [defense({ fnp: 4 })], { auto: true, ...others }),
      rule('Failing shield', [defense({ losesInvuln: 'now' })], { auto: true, ownerScoped: true }),
    ])
    const { math } = shoot(side('necrons', warriors), resolveSide(chosen, [army], '11e')!.side)
    const saves = math[0]!.defender.perModel!.map(({ fnp, invuln }) => `${fnp} ${invuln}`)
    expect(saves.slice(-3)).toEqual(['null null', 'null null', '4 null'])
  })

  test('a rule that excludes DAMNED units doesn’t affect them, even if their leader benefits', () => {
    const appliesTo = { excludeKeywords: ['DAMNED'] }
    const faction = 'chaos-space-marines'
    const mob = entry('mob', { unitId: idOf(faction, 'Cultist Mob') })
    const apostle = entry('apostle', { unitId: idOf(faction, 'Dark Apostle'), attachedToUid: 'mob' })
    const chaos = list([mob, apostle], { factionId: faction })
    const chosen = { ...blankSide(), source: 'roster' as const, rosterId: chaos.id, unitUid: 'mob' }
    const { side: led } = resolveSide(chosen, [chaos], '11e')!
    const specs = [attack({ rerollHit: 'failed' }), defense({ toughnessDelta: 1 })]
    said.detachments = [rule('Hatred', specs, { auto: true, appliesTo })]
    const { math } = runThreat(led, target(), 'fight', {})
    const again = math.map(({ input }) => [input.name.includes('(apostle)'), input.rerollHit === 'failed'])
    expect(again.every(([leads, rolls]) => leads === rolls)).toBe(true)
    expect(new Set(again.map(String)).size).toBe(2)
    expect(shoot(target(), led).math[0]!.defender.toughness).toBe(3)
  })

  test('a second +1 to Hit rolls is marked as having no effect, but a stratagem that allows more choices from a detachment rule isn’t', () => {
    const faction = getFactionData('11e', 'necrons')!
    const forAll = ({ stratagems = [] }: Detachment) => stratagems.filter(({ appliesTo }) => !appliesTo)
    const detachment = faction.detachments!.find((row) => forAll(row).length > 1)!
    const [more, fight] = forAll(detachment)
    const detachmentRule = detachment.rules![0]!.name
    said.stratagems.set(more!.name, { extraPicks: { rule: detachmentRule, extra: 1 } })
    said.stratagems.set(fight!.name, { phases: ['fight'], specs: [attack({ woundMod: 1 })] })
    said.detachments = ['One', 'Two'].map((label) => ({
      ...rule(label, [attack({ hitMod: 1 })], { exclusiveKey: 'picks' }),
      ruleName: detachmentRule,
    }))
    const setup = { detachmentNames: [detachment.name], customFx: ['hit+1'], activeStrats: [fight!.name] }
    const sides = () => [side('necrons', warriors, setup), target()] as const
    const shooting = runThreat(...sides(), 'shooting', {})
    expect(toggle(shooting, 'hit+2')!.noEffect).toBe(true)
    expect(toggle(shooting, 'One')!.noEffect).toBe(true)
    expect(toggle(shooting, 'wound+1')!.noEffect).toBeUndefined()
    expect(toggle(shooting, more!.name)).toMatchObject({ mathable: true })
    expect(toggle(shooting, more!.name)!.noEffect).toBeUndefined()
    // In the Shooting phase, a stratagem for the Fight phase has neither a switch nor an effect, but it stays active.
    expect(toggle(shooting, fight!.name)).toBeUndefined()
    expect(shooting.math[0]!.input.woundMod).toBeUndefined()
    const fighting = runThreat(...sides(), 'fight', {})
    expect(toggle(fighting, fight!.name)).toMatchObject({ active: true })
    expect(fighting.math[0]!.input.woundMod).toBe(1)
  })

  test('only the newest of several exclusive switches stays on, or the newest two if an extra pick is allowed', () => {
    const switches = ['One', 'Two', 'Three'].map((name) => ({
      ...CUSTOM_FX[0]!,
      name,
      cost: 0,
      effect: '',
      mathable: true,
      active: false,
      assumes: [],
      exclusiveKey: 'picks',
    }))
    expect(tapStratToggle(['One', 'other'], switches[1]!, switches)).toEqual(['other', 'Two'])
    const two = switches.map((row) => ({ ...row, exclusiveMax: 2 }))
    expect(tapStratToggle(['One', 'Two'], two[2]!, two)).toEqual(['Two', 'Three'])
    expect(toggleCustomFx(['hit+1', 'wound+1'], 'hit-1')).toEqual(['wound+1', 'hit-1'])
  })
})

/** Finds the switches without effect by repeating the whole run for each of them. */
function repeated(
  attacker: ThreatSide,
  defender: ThreatSide,
  phase: ThreatPhase,
  situation: ThreatSituation,
) {
  const run = (a: ThreatSide, d: ThreatSide, how = situation) =>
    runThreat(a, d, phase, how, { skipToggleProbe: true })
  const look = ({ attackerToggles, defenderToggles, result }: ThreatRun) =>
    `${togglesKey(attackerToggles)}|${togglesKey(defenderToggles)}|${attackResultFingerprint(result)}`
  const base = run(attacker, defender)
  const marks: string[] = []
  const lists = [
    [attacker, base.attackerToggles, base.attackerCustom],
    [defender, base.defenderToggles, base.defenderCustom],
  ] as const
  for (const [own, toggles, custom] of lists) {
    const tried = (row: (typeof toggles)[number], changed: Partial<ThreatSide>) => {
      const other = { ...own, ...changed }
      const after = own === attacker ? run(other, defender) : run(attacker, other)
      if (!row.active && row.mathable && look(after) === look(base)) marks.push(row.name)
    }
    for (const row of toggles)
      tried(row, { activeStratagems: tapStratToggle(own.activeStratagems, row, toggles) })
    for (const row of custom) tried(row, { customFx: toggleCustomFx(own.customFx, row.name) })
  }
  const charged = run(attacker, defender, { ...situation, charged: !situation.charged })
  return {
    marks: marks.sort(),
    charge: attackResultFingerprint(charged.result) !== attackResultFingerprint(base.result),
  }
}

test('the switches marked as having no effect are exactly those that don’t change a complete run', () => {
  const random = seededRandom(5)
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)]!
  const factions = ['space-marines', 'orks', 'necrons', 'thousand-sons', 'tyranids', 'astra-militarum']
  const anySpec = (): EffectSpec =>
    pick([
      attack({ hitMod: 1, scopeKind: 'ranged' }),
      attack({ addKeywords: ['Assault', 'Lethal Hits'] }),
      attack({ rerollOne: [['hit'], ['damage']] }),
      attack({ targetSaveMod: -1, weaponIf: { hasKeyword: 'Melta' } }),
      defense({ damageReduce: 1 }),
      defense({ defWoundMod: -1, weaponIf: { strengthGtToughness: true } }),
      defense({ fnpVsPsychic: 4 }),
    ])
  let marked = 0
  for (let turn = 0; turn < 25; turn++) {
    const anySide = (role: 'attack' | 'defense') => {
      const faction = getFactionData('11e', pick(factions))!
      const unit = pick(faction.units.filter(({ weapons }) => weapons.length > 1))
      const labels = ['A', 'B', 'C'].map((name) => `${unit.name} ${name}`)
      said.units.set(
        unit.name,
        labels.map((label) =>
          rule(label, [anySpec(), anySpec()], { exclusiveKey: pick([undefined, 'one']) }),
        ),
      )
      const customFx = [pick(CUSTOM_FX), pick(CUSTOM_FX)]
        .filter((fx) => fx.side === role)
        .map(({ key }) => key)
      return side(faction.id, unit.name, { customFx, activeStrats: [pick(labels)] })
    }
    const [attacker, defender] = [anySide('attack'), anySide('defense')]
    const phase = pick(['shooting', 'fight'] as const)
    const situation = { [pick(['halfRange', 'advanced', 'engaged', 'charged', 'overwatch'])]: true }
    const run = runThreat(attacker, defender, phase, situation)
    if (!run.result) continue
    const all = [...run.attackerToggles, ...run.defenderToggles, ...run.attackerCustom, ...run.defenderCustom]
    const marks = all.filter(({ noEffect }) => noEffect).map(({ name }) => name)
    const plain = repeated(attacker, defender, phase, situation)
    expect(marks.sort(), `turn ${turn}`).toEqual(plain.marks)
    if (phase === 'fight') expect(run.chargeAffects, `turn ${turn}`).toBe(plain.charge)
    marked += marks.length
  }
  expect(marked).toBeGreaterThan(100)
})

describe('several attackers', () => {
  const warriors = picked('necrons', 'Necron Warriors')
  const marines = picked('space-marines', 'Intercessor Squad')
  const target = resolveSide(picked('orks', 'Boyz'), [], '11e')!
  const state = {
    ...blankThreatState(),
    attacker: warriors,
    defender: picked('orks', 'Boyz'),
    others: [
      { ui: blankSide(), situation: {} },
      { ui: marines, situation: {} },
    ],
  }
  const current = () => {
    const resolved = resolveSide(warriors, [], '11e')!
    return { resolved, run: runThreat(resolved.side, target.side, 'shooting', {}) }
  }

  test('all attackers strike in turn, except for one whose unit hasn’t been chosen yet', () => {
    const own = current()
    const { rows, together } = compareAttackers('11e', state, [], target, own)
    expect(rows.map(({ run }) => Boolean(run))).toEqual([true, false, true])
    const labels = rows.map(({ resolved, run }) => ({ label: resolved?.label ?? '', run }))
    const view = togetherView(own.run, together!, labels)
    expect(view.result!.expEffectiveDamage).toBeGreaterThan(own.run.result!.expEffectiveDamage)
    expect(view.result!.perWeapon.map((row) => (row as { by?: number }).by)).toEqual([1, 3])
    expect(view.trail.filter((line) => /^\d\. /.test(line))).toEqual([
      '1. Necron Warriors',
      '3. Intercessor Squad',
    ])
  })

  test('an attacker is calculated again only if something that affects it has changed', () => {
    const rosters: never[] = []
    const third = (next: typeof state) =>
      compareAttackers('11e', next, rosters, target, current()).rows[2]!.run
    const before = third(state)
    expect(third({ ...state, attacker: { ...warriors, customFx: ['hit+1'] } })).toBe(before)
    expect(third({ ...state, situation: { defenderInCover: true } } as typeof state)).not.toBe(before)
  })
})
