/** A piece of kit that a model starts with, swaps or gains. */
export interface KitItem {
  name: string
  /** How many of this item each model has. */
  count: number
  /** Empty for kit that isn't a weapon. */
  weapons: string[]
}

export interface SizeBounds {
  /** The size of the unit. */
  models: number
  min: number
  max: number
}

/** How many of something a unit of `models` models may have. */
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
  /** Priced wargear that isn't in `models`. */
  extras: PricedItem[]
  /** The sizes that the unit is sold in, smallest first. */
  sizes: { models: number; points?: number }[]
  /** The unit is a single model. */
  single: boolean
  /** One tab for each combination of models that has its own price. */
  tiers?: OptionTab[]
}

/** One tab of the wargear options: for a unit size, or for one make-up of models. */
export interface OptionTab {
  label: string
  models: number
  points?: number
  view: WargearOptionsView
}

export interface OptionModel {
  model: string
  /** Fewest models of this type at any unit size; `max` is the most. */
  min: number
  max: number
  /** `min` and `max` by unit size. Empty if all sizes have the same. */
  bySize: SizeBounds[]
  /** What every model of the type carries and cannot change. */
  always: (PricedItem & { rule?: string })[]
  /** The other model type in a weapons team, such as the loader for a gunner. */
  team?: string
  /** Limits on how many models of this type there may be, shared with other types or options. */
  shared: SharedLimit[]
  slots: OptionSlot[]
  /** Models of this type fill the unit up to its size. */
  fill: boolean
  optional: boolean
  starts: KitItem[]
  /** The type that loses a model for each additional model of this one. */
  inPlaceOf?: string
  /** How this type's kit differs from that of `inPlaceOf`. Set only for a variant such as "Trooper with plasma gun". */
  fold?: { removed: KitItem[]; added: KitItem[] }
  /** Name of a model type further up on the datasheet that has the same choices. They are listed only for that type. */
  sameAs?: string
}

export interface OptionSlot {
  title: string
  pick: 'one' | 'optional' | 'upTo'
  min: number
  max: number
  /** Unit sizes at which the slot can't be filled completely, because its only choice is limited. */
  tighter?: SizeLimit[]
  choices: OptionChoice[]
  pools: SlotPool[]
  rangedMax?: number
  /** Set if the slot starts empty, and the model can fill it only after taking one of these choices in another slot. */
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
  /** Unit sizes at which not every model may take this choice, with the number that may. */
  limits: SizeLimit[]
  /** Whether one of the limits in the slot's `pools` equals this choice's own limit at every unit size. */
  limitIsPool: boolean
  shared: SharedLimit[]
  /** Starting kit that is lost because this choice empties its slot. */
  alsoReplaces: KitItem[]
  /** Translated names of what can't be taken with this choice: "Pistol or Shield". */
  rulesOut: string[]
  /** Slots that `rulesOut` mentions by title, instead of listing their choices. */
  rulesOutSlots?: string[]
  /** The kit gained by taking this choice instead of the slot's starting one. */
  reopens?: (KitItem & { addWounds?: number })[]
  grants: { name: string; text: string }[]
  rule?: string
  notes: string[]
}

/** An allowance that several model types or options share. */
export interface SharedLimit {
  /** Names of the other model types or options with this limit. `withShown` has them translated. */
  with: string[]
  withShown: string[]
  /** The limit in words, such as "2 per unit"; absent if it is already shown. */
  allowance?: string
  bySize: SizeLimit[]
  /** Another slot that offers the same weapon. A model can take it in either slot, but not in both. */
  oneSlot?: string
  /** Set if this limit is shown once for the whole slot, among its `pools`, instead of beside each choice. */
  pooled?: true
}

/** A limit that several choices of a slot share. If `allowance` is empty, each of them can only be taken once. */
export interface SlotPool {
  allowance: string
  bySize: SizeLimit[]
  choices: string[]
  /** Other model types that share this limit. */
  alsoModels?: string[]
  otherSlot?: string
  /** Whether `choices` lists every choice of the slot. */
  wholeSlot?: boolean
}
