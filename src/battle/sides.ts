/** Always seen from the phone that tracks the battle: "me" is its player, or its team in a doubles game. */
export type Side = 'me' | 'opponent'
export type BySide<T> = Record<Side, T>

export const flip = (side: Side): Side => (side === 'me' ? 'opponent' : 'me')

export const isSide = (value: unknown): value is Side => value === 'me' || value === 'opponent'
