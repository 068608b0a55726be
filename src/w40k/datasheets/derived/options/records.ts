/** A piece of kit that a model starts with, swaps or gains. */
export interface KitItem {
  name: string
  /** Per model. */
  count: number
  /** Empty for kit that is no weapon. */
  weapons: string[]
}

export interface SizeBounds {
  /** The size of the unit. */
  models: number
  min: number
  max: number
}

/** How many something may be in a unit of `models` models. */
export interface SizeLimit {
  models: number
  max: number
}

export interface PricedItem {
  name: string
  points?: number
}

export interface WargearOptionsView {
  models: OptionModel[]
  /** Priced wargear that no model type shows. */
  extras: PricedItem[]
  /** The sizes that the unit is sold in, smallest first. */
  sizes: { models: number; points?: number }[]
  /** The unit is a single model. */
  single: boolean
  /** Set where the price depends on which models make up the unit. */
  tiers?: OptionTab[]
}

/** One tab of the panel: a size, or a make-up. */
export interface OptionTab {
  label: string
  models: number
  points?: number
  view: WargearOptionsView
}

export interface OptionModel {
  model: string
  /** Over all sizes. */
  min: number
  max: number
  /** The sizes at which the type can be fielded; empty where its bounds are the same at every size. */
  bySize: SizeBounds[]
  /** What every model of the type carries and cannot change. */
  always: (PricedItem & { rule?: string })[]
  /** The type that is fielded together with this one. */
  team?: string
  /** Limits on the number of models themselves. */
  shared: SharedLimit[]
  slots: OptionSlot[]
  /** Takes the rest of the unit size. */
  fill: boolean
  optional: boolean
  starts: KitItem[]
  /** The type of which one model makes way for each further model of this one. */
  inPlaceOf?: string
  /** The type is a model of `inPlaceOf` with other kit. */
  fold?: { removed: KitItem[]; added: KitItem[] }
  /** An earlier type that has the same choices. */
  sameAs?: string
}

export interface OptionSlot {
  title: string
  pick: 'one' | 'optional' | 'upTo'
  min: number
  max: number
  /** The sizes at which the allowance of its only choice is smaller than the slot. */
  tighter?: SizeLimit[]
  choices: OptionChoice[]
  pools: SlotPool[]
  rangedMax?: number
  /** The slot starts empty; it opens with one of these choices of another slot. */
  opensWith?: { slot: string; choices: string[] }
}

export interface OptionChoice {
  label: string
  count: number
  weapons: string[]
  isDefault: boolean
  /** Per model; 0 when the model does not start with it. */
  startsWith: number
  points?: number
  /** The sizes at which fewer models may take it than can be fielded. */
  limits: SizeLimit[]
  /** The limit at every size is that of a pool of the slot. */
  limitIsPool: boolean
  shared: SharedLimit[]
  /** What the slots that this choice empties held at the start. */
  alsoReplaces: KitItem[]
  /** What the emptied slots that start empty could have held, as shown. */
  rulesOut: string[]
  /** The emptied slots that `rulesOut` names by their title. */
  rulesOutSlots?: string[]
  /** What comes back when this is taken instead of the slot's starting choice. */
  reopens?: (KitItem & { addWounds?: number })[]
  grants: { name: string; text: string }[]
  rule?: string
  notes: string[]
}

/** One allowance for several things together. */
export interface SharedLimit {
  /** The other things that count against it, plain and as shown. */
  with: string[]
  withShown: string[]
  /** In words; absent where the limit beside it says it already. */
  allowance?: string
  bySize: SizeLimit[]
  /** The model may have the weapon in this other slot or here, not in both. */
  oneSlot?: string
  /** A pool of the slot tells of it. */
  pooled?: true
}

/** An allowance for choices of one slot together; without words, it says that no weapon may be taken twice. */
export interface SlotPool {
  allowance: string
  bySize: SizeLimit[]
  choices: string[]
  /** Other model types that draw on it. */
  alsoModels?: string[]
  otherSlot?: string
  /** It holds every choice of the slot. */
  wholeSlot?: boolean
}
