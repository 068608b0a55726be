/** For an element that lies over a page: passes the mouse wheel on to the page. Only browsers have one. */
export const scrollPageBelowProps = {}
