export const LAYOUT_LOCK_KEY = 'quorvel.prefs.layoutLocked'
export const LEGENDS_SHOWN_KEY = 'quorvel.prefs.showLegends'
export const STRATAGEM_VIEW_KEY = 'quorvel.prefs.stratagemView'
export const CORE_NAMES_KEY = 'quorvel.prefs.coreAbilityNames'

/** Keys in display order, and those that are switched off. */
export interface Arrangement {
  order: string[]
  hidden: string[]
}

/** The arrangement of a datasheet's sections, with the folded ones. */
export interface SheetLayout extends Arrangement {
  folded: string[]
}

export interface StratagemView {
  order: 'turn' | 'phase'
  /** The detachment's and the core stratagems in one list. */
  together: boolean
}

export const DEFAULT_STRATAGEM_VIEW: StratagemView = { order: 'turn', together: false }

type Stored = string | null | undefined

export const readLayoutLocked = (text: Stored): boolean => text === '1'
export const readLegendsShown = (text: Stored): boolean => text !== '0'
export const readCoreNames = (text: Stored): boolean => text === '1'

export const legendsToAdd = <T>(shown: boolean, legends: readonly T[]): T[] => (shown ? [...legends] : [])

export function readStratagemView(text: Stored): StratagemView {
  if (!text) return DEFAULT_STRATAGEM_VIEW
  try {
    const stored = JSON.parse(text)
    return { order: stored.order === 'phase' ? 'phase' : 'turn', together: stored.together === true }
  } catch {
    return DEFAULT_STRATAGEM_VIEW
  }
}

export const stratagemViewToSave = ({ order, together }: StratagemView): string =>
  JSON.stringify({ order, together })
