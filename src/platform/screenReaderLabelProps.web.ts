/** For several texts that screen readers should read as one. Browsers ignore the label of an element without a role. */
export const screenReaderLabelProps = (label: string) => ({ role: 'img', 'aria-label': label }) as const
