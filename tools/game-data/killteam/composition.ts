/*
 * Turns a team's datacards and the catalogue's category limits into the limits, checks and
 * adjusting rules that say which operatives fit together. The catalogue's limits are stored first,
 * then the team's own entry from its sheet changes or replaces them, and finally the result is
 * sorted and needless maximums are dropped. This order matters, because some of the entries adjust
 * limits that must already exist. The datacards that are passed in are changed in place along the
 * way.
 */
import type {
  KTAdjustRule,
  KTCheck,
  KTCountCondition,
  KTCountMultiplier,
  KTLimit,
  KTOperative,
  KTTeam,
} from '@/killteam/data/records'

// Which operatives can be fielded together. The catalogues have the limits of each category and most limits of each
// datacard; any others from a team's sheet are in `TEAM_SHEET_LIMITS`.

type Limits = { category: string; min?: number; max?: number }[]

const hasCat = (cat: string) => (op: KTOperative) => op.cats.includes(cat)

/**
 * Collects the limits and checks, while changes to single datacards go straight to the team's
 * operatives. `op` and `limit` throw for an unknown name, so a datacard renamed in the catalogue
 * stops the build instead of silently losing its limit. `atMost` takes ids as they are;
 * teamBreaches later reports those that nobody has.
 */
class Team {
  readonly limits: KTLimit[] = []
  readonly checks: KTCheck[] = []

  constructor(readonly team: KTTeam) {}

  op(id: string): KTOperative {
    const found = this.team.operatives.find((op) => op.id === id)
    if (!found)
      throw new Error(
        `${this.team.id} has no datacard "${id}": ${this.team.operatives.map((op) => op.id).join(', ')}`,
      )
    return found
  }

  limit(category: string): KTLimit {
    const found = this.limits.find((limit) => limit.category === category)
    if (!found) throw new Error(`${this.team.id} has no limit ${category}`)
    return found
  }

  /**
   * Replaces both bounds of a limit but keeps its rules and its place in the list. A bound given
   * as undefined is removed, not left as it was.
   */
  set(category: string, min: number | undefined, max: number | undefined): KTLimit {
    const known = this.limits.find((limit) => limit.category === category)
    const limit = known ?? { category }
    if (!known) this.limits.push(limit)
    delete limit.min
    delete limit.max
    // The tests are against undefined, so a bound of 0 is stored. Object.assign ignores the false
    // that is left for a missing bound.
    return Object.assign(limit, min !== undefined && { min }, max !== undefined && { max })
  }

  /** Changes a limit's minimum and maximum alike. */
  shift(category: string, change: Omit<KTAdjustRule, 'field'>): void {
    const limit = this.limit(category)
    // Only bounds that the limit has at this moment get the rule. Call `set` before `shift`, or a
    // bound added later stays fixed while the other one moves.
    const fields = (['min', 'max'] as const).filter((field) => limit[field] !== undefined)
    limit.rules = [...(limit.rules ?? []), ...fields.map((field) => ({ ...change, field }))]
  }

  rule(id: string, ...rules: KTAdjustRule[]): void {
    const op = this.op(id)
    op.rules = [...(op.rules ?? []), ...rules]
  }

  atMost(label: string, max: number, counted: Pick<KTCheck, 'ops' | 'options'>): void {
    this.checks.push({ label, kind: 'max', max, ...counted })
  }

  /** Makes the leader one of the operatives to choose from, so that it can be left out. */
  withoutLeader(id: string, operatives: number): void {
    // The Leader limit must exist, or `limit` throws. A sole leader has been given a minimum and
    // maximum of 1 before; only the minimum goes, so it can still be fielded once. With
    // 'Operative' among its categories it takes one of the normal places: a Deathwatch team has
    // five operatives with or without its sergeant.
    const leader = this.op(id)
    delete leader.min
    leader.cats = [...leader.cats, 'Operative']
    this.limits.splice(this.limits.indexOf(this.limit('Leader')), 1)
    this.set('Operative', operatives, operatives)
  }

  /**
   * The check belongs to the datacard `id` and asks for at least one of `other`, whose name
   * becomes the label.
   */
  needs(id: string, other: string): void {
    this.checks.push({ label: this.op(other).name, ops: [other], min: 1, op: id })
  }

  /** The ids of all options with a weapon for which `holds` returns true. */
  optionsWith(holds: (weapon: { name: string; wr: string }) => boolean): string[] {
    // An option lists weapon ids, which are looked up on its own datacard. Several datacards can
    // share an option id, so the set below removes repeats.
    const ids = this.team.operatives.flatMap(({ choices = [], weapons }) =>
      choices.flatMap(({ options }) =>
        options
          .filter((option) => weapons.some((weapon) => option.weapons.includes(weapon.id) && holds(weapon)))
          .map(({ id }) => id),
      ),
    )
    return [...new Set(ids)]
  }

  /** The operatives that always carry a weapon with this rule, and the options that give one. */
  carrying(rule: RegExp): Pick<KTCheck, 'ops' | 'options'> {
    // A weapon without a group isn't part of a choice, so whoever has it counts at once.
    const always = this.team.operatives.filter(({ weapons }) =>
      weapons.some(({ wr, group }) => !group && rule.test(wr)),
    )
    const ops = always.map(({ id }) => id)
    // An empty `ops` is left out because teamBreaches reports empty lists. `options` stays even if
    // empty, so a pattern that no option matches shows up as a fault.
    return { ...(ops.length && { ops }), options: this.optionsWith(({ wr }) => rule.test(wr)) }
  }

  named(words: RegExp): string[] {
    return this.optionsWith(({ name }) => words.test(name))
  }
}

const present = (cat: string): KTCountCondition => ({ cat, atLeast: 1 })
const each = (...cats: string[]): KTCountMultiplier[] => cats.map((cat) => ({ cat }))

/** The groups from which an Inquisitor can requisition operatives, one group per battle. */
const REQUISITIONED = ['Sister of Silence', 'Tempestus Scion', 'Navis', 'Kasrkin', 'Death Korps', 'Exaction']

/** Datacards that count towards another limit than their category's. */
const COUNTED_ELSEWHERE: Record<string, [ops: string[], category: string]> = {
  blooded: [['traitor-ogryn', 'traitor-enforcer'], 'Four of'],
  'brood-brothers': [['psychic-familiar', 'magus', 'patriarch', 'primus'], 'Three of'],
}

/**
 * The key is the team's id. An entry runs after the catalogue's limits are stored and can override
 * them; a team without an entry keeps them unchanged.
 */
const TEAM_SHEET_LIMITS: Record<string, (team: Team) => void> = {
  'angels-of-death': (team) =>
    team.atMost('Eliminator Sniper or Heavy Intercessor Gunner', 1, {
      ops: ['eliminator-sniper', 'heavy-intercessor-gunner'],
    }),
  blooded: (team) => {
    // An Ogryn or Enforcer is counted in this category and also lowers its limit by one, so each
    // takes two places.
    team.shift('Four of', { per: each('Ogryn', 'Enforcer'), by: -1 })
    team.atMost('Gunners and Sharpshooter', 3, { ops: ['traitor-gunner', 'traitor-sharpshooter'] })
    team.atMost('Plasma weapons', 1, { options: team.named(/^Plasma/) })
  },
  'brood-brothers': (team) => {
    // No minimum, as a ploy can replace each of these three operatives.
    team.set('Three of', undefined, 3)
    // The limit starts at 3. A Magus and two Psychic Familiars are three operatives: the pair
    // raises the limit to 4 and the Magus lowers it to 3, so they just fit. A Patriarch lowers it
    // by two, to 1, and fills it alone.
    team.shift('Three of', { per: [{ cat: 'Psychic Familiar', each: 2 }], by: 1 })
    team.shift('Three of', { per: [{ cat: 'Patriarch', times: 2 }, ...each('Magus', 'Primus')], by: -1 })
    team.shift('Operative', { when: [present('Broodcoven')], by: 1 })
    // One familiar raises its own minimum to two, so there are either none or at least two.
    team.rule('psychic-familiar', { when: [present('Psychic Familiar')], field: 'min', set: 2 })
    // Beside the Broodcoven, the commander is no longer the leader but one of the operatives. The
    // extra place in 'Operative' from above makes room for that.
    team.op('brood-brother-commander').catRules = [
      { when: [present('Broodcoven')], remove: ['Leader'], add: ['Operative'] },
    ]
    team.atMost('Gunners and Sniper', 3, { ops: ['brood-brother-gunner', 'brood-brother-sniper'] })
  },
  'corsair-voidscarred': (team) =>
    team.atMost('Blaster or Wraithcannon', 1, { options: team.named(/^(Blaster|Wraithcannon)/) }),
  deathwatch: (team) => team.withoutLeader('watch-sergeant', 5),
  'elucidian-starstriders': (team) => team.set('Operative', 9, 9),
  'chaos-cult': (team) => team.set('Operative', 13, 13),
  'gellerpox-infected': (team) => {
    // The bounds are set before the shift, which needs them. With two Mutoid Vermin, the ten
    // operatives become twelve.
    team.set('Operative', 10, 10)
    team.set('Mutoid Vermin', undefined, 4)
    team.shift('Operative', { per: each('Mutoid Vermin'), by: 1 })
  },
  'hand-of-the-archon': (team) =>
    team.atMost('Darklight weapons', 2, { options: team.named(/^(Blast pistol|Blaster|Dark lance)/) }),
  'imperial-navy-breachers': (team) => {
    // The two machines together give one extra place, so the pair takes up a single one.
    team.shift('Operative', { when: [present('C.A.T. Unit'), present('Gheistskull')], by: 1 })
    for (const id of ['navis-c-a-t-unit', 'navis-gheistskull']) team.op(id).max = 1
    team.needs('navis-c-a-t-unit', 'navis-surveyor')
    team.needs('navis-gheistskull', 'navis-void-jammer')
  },
  'inquisitorial-agents': inquisitorial,
  kasrkin: (team) => team.set('Gunner or Sharpshooter', undefined, 4),
  kommandos: (team) => team.shift('Operative', { when: [present('Bomb Squig'), present('Grot')], by: 1 }),
  murderwing: (team) =>
    team.atMost('Meltaguns, plasma guns and plasma pistols', 2, {
      options: team.named(/^(Meltagun|Plasma gun|Plasma pistol)/),
    }),
  // The MB3 Recon fills one place and removes another, so it costs two.
  pathfinders: (team) => team.shift('Operative', { per: each('MB3 Recon'), by: -1 }),
  ratling: (team) => {
    for (const op of team.team.operatives)
      op.cats = op.cats.map((cat) => (cat === 'Three of' ? 'Ogryns and Bullgryns' : cat))
    // A limit finds its operatives by the category's name, so it must be renamed together with the
    // datacards.
    team.limit('Three of').category = 'Ogryns and Bullgryns'
    // Ogryns and Bullgryns don't count towards the minimum: seven Ratlings besides the leader.
    team.limit('Operative').rules = [{ per: each('Ogryns and Bullgryns'), field: 'min', by: 1 }]
  },
  // At most one Wrecker; the catalogue requires one.
  raveners: (team) => {
    delete team.op('wrecker').min
  },
  sanctifier: (team) =>
    team.atMost('Brazier of holy fire', 1, { options: team.named(/^Brazier of holy fire/) }),
  // The team has five selections, and two Tzaangors count as one.
  warpcoven: (team) => {
    team.set('Operative', 5, 5)
    // Four Tzaangors raise the limit from 5 to 7, which leaves room for three others.
    team.shift('Operative', { per: [{ cat: 'Tzaangor', each: 2 }], by: 1 })
    delete team.op('rubric-marine-gunner').max
  },
  'wolf-scouts': (team) => team.withoutLeader('pack-leader', 6),
  wyrmblade: (team) => {
    team.shift('Operative', { per: each('Cult Agent'), by: -1 })
    team.set('Cult Agent', undefined, 2)
  },
}

function inquisitorial(team: Team): void {
  const requisitioned = 'Requisitioned Operatives'
  // Requisitioning is all or nothing: once one such operative is present, the limit for
  // 'Operative' becomes 6 and at least five must be requisitioned. Without any, the catalogue's
  // limit stays.
  team.shift('Operative', { when: [present(requisitioned)], set: 6 })
  team.set(requisitioned, undefined, 5)
  // Both the general minimum of 5 and the 6 for the Death Korps have their condition met in a
  // Death Korps team, so the more special rule stands after the general one.
  team.limit(requisitioned).rules = [
    { when: [present(requisitioned)], field: 'min', set: 5 },
    { when: [present('Death Korps')], field: 'min', set: 6 },
    { when: [present('Death Korps')], field: 'max', set: 6 },
    ...(['min', 'max'] as const).map((field) => ({
      when: [present('C.A.T. Unit'), present('Gheistskull')],
      field,
      by: 1,
    })),
  ]
  // As soon as an operative of another group is present, this datacard's maximum becomes 0. Groups
  // that the datacard itself belongs to are left out, or it would block itself.
  for (const op of team.team.operatives.filter(hasCat(requisitioned))) {
    const others = REQUISITIONED.filter((group) => !op.cats.includes(group))
    team.rule(op.id, { anyOf: others.map(present), field: 'max', set: 0 })
  }
  // Without requisitioned operatives, two of these can be taken.
  team.rule('gun-servitor', { when: [{ cat: requisitioned, atMost: 0 }], field: 'max', set: 2 })
  team.needs('navis-c-a-t-unit', 'navis-surveyor')
  team.needs('navis-gheistskull', 'navis-void-jammer')
  team.atMost('Kasrkin Gunners and Sharpshooter', 2, { ops: ['kasrkin-gunner', 'kasrkin-sharpshooter'] })
  team.atMost('Death Korps Gunners and Sniper', 3, { ops: ['death-korps-gunner', 'death-korps-sniper'] })
  // Six Death Korps operatives are fielded, and all can be troopers.
  team.op('death-korps-trooper').max = 6
  // The second pattern also matches "Piercing 2", so such a weapon counts towards both checks.
  team.atMost('Weapons with Piercing 2', 1, team.carrying(/Piercing 2/))
  team.atMost('Weapons with Piercing', 3, team.carrying(/Piercing \d/))
}

export function withComposition(bare: KTTeam, limits: Limits): KTTeam {
  const team = new Team(bare)
  const [ops = [], filled = ''] = COUNTED_ELSEWHERE[bare.id] ?? []
  // The target category is filtered out before it is added, so a datacard that already has it
  // doesn't get it twice.
  for (const op of ops.map((id) => team.op(id)))
    op.cats = [...op.cats.filter((cat) => cat !== 'Operative' && cat !== filled), filled]
  const leaders = bare.operatives.filter(hasCat('Leader'))
  if (leaders.length) team.set('Leader', 1, 1)
  // A sole leader must be taken. With several, the limit of one leaves the choice between them
  // open.
  if (leaders.length === 1) Object.assign(leaders[0]!, { min: 1, max: 1 })
  for (const { category, min, max } of limits) {
    const holders = bare.operatives.filter((op) => op.cats.includes(category) || op.slots?.includes(category))
    const [only] = holders
    // The leader's limit is already set above. A category without holders is skipped, as
    // teamBreaches would report it.
    if (category === 'Leader' || !only) continue
    // A datacard with slots can count towards more than one category, so the bounds of one of them
    // can't be stored as its own.
    if (holders.length > 1 || only.slots) team.set(category, min, max)
    else {
      // A limit for a single datacard is stored with the datacard.
      if (min) only.min = min
      // The stricter maximum wins if the datacard already has one: 2 stays when the category
      // allows 4.
      if (max) only.max = Math.min(max, only.max ?? max)
    }
  }
  TEAM_SHEET_LIMITS[bare.id]?.(team)
  // indexOf gives 0, 1 or -1 for the rest; adding 3 and taking the remainder makes this 0, 1 and
  // 2. The leader comes first, then the operatives, then the others in the order they were added.
  const order = (limit: KTLimit) => ['Leader', 'Operative'].indexOf(limit.category)
  const sorted = team.limits.sort((a, b) => ((order(a) + 3) % 3) - ((order(b) + 3) % 3))
  // Read after the team's own entry has run, so it is the final maximum. Without one, each
  // datacard keeps its own.
  const room = sorted.find(({ category }) => category === 'Operative')?.max ?? Number.POSITIVE_INFINITY
  const operatives = bare.operatives.map((op) => {
    // Drop a maximum that can't be exceeded anyway, such as nine in a team of nine.
    const { max, ...open } = op
    return max !== undefined && max >= room && !op.min ? open : op
  })
  // false sorts before true as a number, so leaders come first, and the stable sort leaves the
  // rest in the catalogue's order.
  const leads = (op: KTOperative) => Number(!op.keywords.includes('Leader'))
  return {
    ...bare,
    operatives: operatives.sort((a, b) => leads(a) - leads(b)),
    limits: sorted,
    ...(team.checks.length && { checks: team.checks }),
  }
}
