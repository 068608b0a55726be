/** For several texts that screen readers should read as one. */
export const spokenAs = (label: string) => ({ accessible: true, accessibilityLabel: label })
