/** For a few texts that are read out as one. */
export const spokenAs = (label: string) => ({ accessible: true, accessibilityLabel: label })
