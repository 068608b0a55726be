/** For a few texts that are read out as one: browsers pass over the label of what has no role. */
export const spokenAs = (label: string) => ({ role: 'img', 'aria-label': label }) as const
