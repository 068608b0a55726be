// The sections of the screens that track a battle, in their usual order.

/** The key under which the preferences keep the section order of the automatic tracker. */
export const TRACKER_11E = '11e'

export const TRACKER_SECTIONS_11E = [
  'turn',
  'boards',
  'phase',
  'reactive',
  'stratagems',
  'rules',
  'detachments',
  'battlefield',
  'primary',
  'crusade',
  'secondary',
  'destroyed',
  'log',
  'threat',
] as const

/** For a battle tracked by hand. */
export const TRACKER_SECTIONS_MANUAL = ['turn', 'boards', 'scoring', 'sheet', 'stratagems', 'log'] as const

export const TRACKER_SECTIONS_HH3 = [
  'linked',
  'verdict',
  'turn',
  'reactions',
  'remember',
  'objectives',
  'victory',
  'reserves',
  'psychic',
  'challenges',
  'statuses',
  'armies',
  'log',
] as const
