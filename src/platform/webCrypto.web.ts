// Does nothing here: browsers have `crypto`.
export {}
