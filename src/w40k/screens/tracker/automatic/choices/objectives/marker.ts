/*
 * Builds the SVG of an objective marker as a string: a state is derived from the selection and an
 * optional text, the body is drawn for that state, and a wrapper adds the `svg` element.
 */
import { escapedForMarkup } from '@/basics/markup'

// The picture of an objective marker.

export interface ObjectiveMarkerState {
  kind: 'idle' | 'chosen' | 'badge'
  badge?: string
}

/**
 * An empty text counts as no badge, so the selection decides.
 */
export const markerStateFor = (chosen: boolean, badge?: string): ObjectiveMarkerState =>
  badge ? { kind: 'badge', badge } : { kind: chosen ? 'chosen' : 'idle' }

/** Side of the square marker, in SVG units and on screen. */
export const MARKER_TILE = 44

/** A skull in a 24 × 24 box: the outline, then eyes and nose, which the even-odd rule cuts out. */
export const SKULL_PATH = [
  'M12 2C6.8 2 3 5.8 3 10.7C3 13.6 4.3 15.8 6.4 17.1L6.8 20.2C6.9 21.3 7.7 22 8.8 22H15.2C16.3 22 17.1 21.3 17.2 20.2L17.6 17.1C19.7 15.8 21 13.6 21 10.7C21 5.8 17.2 2 12 2Z',
  'M8.3 9C6.8 9 5.7 10.1 5.7 11.5C5.7 12.9 6.8 13.9 8.2 13.9C9.7 13.9 10.7 12.8 10.7 11.4C10.7 10 9.7 9 8.3 9Z',
  'M15.7 9C17.2 9 18.3 10.1 18.3 11.5C18.3 12.9 17.2 13.9 15.8 13.9C14.3 13.9 13.3 12.8 13.3 11.4C13.3 10 14.3 9 15.7 9Z',
  'M12 14L10.4 17.2H13.6Z',
].join('')

const INK = '#06090E'
/**
 * The centre is half of `MARKER_TILE`; these fixed coordinates don't follow if the tile changes.
 */
const MIDDLE = 'cx="22" cy="22"'
const TICKS = 'M22 3.6v3.4M22 37v3.4M3.6 22h3.4M37 22h3.4'

export function objectiveMarkerBody({ kind, badge = '' }: ObjectiveMarkerState, colour: string): string {
  // The colour ends up inside quoted attributes, so a quotation mark in it must not end the
  // attribute.
  const tint = escapedForMarkup(colour)
  if (kind === 'idle')
    return (
      `<circle ${MIDDLE} r="11" fill="${INK}" fill-opacity="0.82" stroke="${tint}" stroke-opacity="0.8" stroke-width="1.6"/>` +
      `<circle ${MIDDLE} r="2.4" fill="${tint}" fill-opacity="0.7"/>`
    )
  const disc =
    `<circle ${MIDDLE} r="13.4" fill="none" stroke="${tint}" stroke-opacity="0.42" stroke-width="1.4"/>` +
    `<circle ${MIDDLE} r="10.5" fill="${tint}" stroke="rgba(0,0,0,0.4)" stroke-width="1"/>`
  if (kind === 'badge')
    return `${disc}<text x="22" y="26.4" text-anchor="middle" font-family="sans-serif" font-weight="bold" font-size="12.5" fill="${INK}">${escapedForMarkup(badge)}</text>`
  // The skull's box of 24 shrinks by 7/12 to 14 units. Moved by 15, it spans 15 to 29, centred on
  // 22.
  return (
    `<circle ${MIDDLE} r="17" fill="${tint}" fill-opacity="0.14"/>${disc}` +
    `<g stroke="${tint}" stroke-width="1.8" stroke-linecap="round"><path d="${TICKS}"/></g>` +
    `<g transform="translate(15 15) scale(${7 / 12})"><path d="${SKULL_PATH}" fill="${INK}" fill-rule="evenodd"/></g>`
  )
}

export const objectiveMarkerSvg = (state: ObjectiveMarkerState, colour: string): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${MARKER_TILE} ${MARKER_TILE}">${objectiveMarkerBody(state, colour)}</svg>`
