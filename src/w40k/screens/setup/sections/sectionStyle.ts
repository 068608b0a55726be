import { StyleSheet } from 'react-native'
import { Spacing } from '@/theme/tokens'

/** Space between the rows of a section's panel. */
export const { sectionStyle } = StyleSheet.create({ sectionStyle: { gap: Spacing.two } })
