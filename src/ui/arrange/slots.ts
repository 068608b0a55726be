/** Where an item is in its list. */
export interface ItemPlace {
  y: number
  height: number
}

/** Items that were never drawn have no place. */
export type ItemPlaces = ReadonlyMap<string, ItemPlace>

/** The slot over which an item is held, by the height of its centre: the number of other items above it. */
export function slotAt(keys: readonly string[], places: ItemPlaces, moved: string, centre: number): number {
  return keys.filter((key) => {
    const place = places.get(key)
    return key !== moved && place && centre > place.y + place.height / 2
  }).length
}

/** How far the item at `index` moves aside while the item from `from` is held over `slot`. */
export function shiftToMakeRoom(index: number, from: number, slot: number, step: number): number {
  if (index < from && index >= slot) return step
  if (index > from && index - 1 < slot) return -step
  return 0
}

/** How far the item has to travel from its old place to its new one. */
export function distanceToSlot(
  keys: readonly string[],
  places: ItemPlaces,
  moved: string,
  slot: number,
  gap: number,
): number {
  const own = places.get(moved)
  if (!own) return 0
  if (slot <= 0) return (places.get(keys[0] ?? '')?.y ?? 0) - own.y
  const others = keys.filter((key) => key !== moved)
  const above = others[Math.min(slot, others.length) - 1]
  const place = above === undefined ? undefined : places.get(above)
  if (!place) return 0
  const madeWay = place.y > own.y ? own.height + gap : 0
  return place.y + place.height + gap - madeWay - own.y
}
