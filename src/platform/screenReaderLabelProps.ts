/** For several texts that screen readers should read as one. */
export const screenReaderLabelProps = (label: string) => ({ accessible: true, accessibilityLabel: label })
