/**
 * For an element that lies over a page: lets the mouse wheel scroll that page. Empty on phones, which have no mouse
 * wheel.
 */
export const scrollPageBehindProps = {}
