/** Always seen from the phone that holds the battle: "me" is its player, in doubles its team. */
export type Side = 'me' | 'opponent'
export type BySide<T> = Record<Side, T>

export const flip = (side: Side): Side => (side === 'me' ? 'opponent' : 'me')

export const isSide = (value: unknown): value is Side => value === 'me' || value === 'opponent'
