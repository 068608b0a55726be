import type {
  HH3Characteristics,
  HH3Model,
  HH3Option,
  HH3OptionGroup,
  HH3Unit,
  HH3Weapon,
} from '../data/records'

// Test helpers that build weapons, models, option groups and units of the game data from few arguments.

export function deepFreeze<T>(value: T): T {
  if (typeof value === 'object' && value !== null && !Object.isFrozen(value)) {
    Object.freeze(value)
    for (const inner of Object.values(value)) deepFreeze(inner)
  }
  return value
}

export const weapon = (name: string): HH3Weapon => ({
  name,
  modes: [{ kind: 'ranged', r: '24', fp: '2', rs: '4', ap: '5', d: '1' }],
})

const statline = (Type: string): HH3Characteristics => ({
  M: '7',
  WS: '4',
  BS: '4',
  T: '4',
  W: '1',
  LD: '8',
  Type,
})

export const model = (name: string, more: Partial<HH3Model> = {}, type = 'Infantry'): HH3Model => ({
  name,
  min: 1,
  max: 1,
  statline: statline(type),
  ...more,
})

/** Creates an option group. A plain name in `options` becomes a free option. */
export const group = (
  name: string,
  options: (string | HH3Option)[],
  more: Partial<HH3OptionGroup> = {},
): HH3OptionGroup => ({
  name,
  options: options.map((option) => (typeof option === 'string' ? { name: option } : option)),
  ...more,
})

/** A unit with the named rules. A name in square brackets makes the rule a faction trait. */
export const unit = (
  name: string,
  roles: string | string[],
  more: Partial<Omit<HH3Unit, 'rules'>> & { rules?: string[]; type?: string } = {},
): HH3Unit => {
  const { rules = [], type, ...fields } = more
  return {
    id: name.toLowerCase().replace(/[^a-z]+/g, '-'),
    name,
    roles: [roles].flat(),
    points: 100,
    models: [model(name, {}, type)],
    rules: rules.map((rule) =>
      rule.startsWith('[')
        ? { name: rule, kind: 'trait' }
        : { name: rule, description: `What ${rule} does.` },
    ),
    ...fields,
  }
}
