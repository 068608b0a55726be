import { Text } from './Text'

export interface SectionLabelProps {
  children: string
  /** Muted for a part of a part; in the colour of danger for one that still lacks something. */
  tone?: 'secondary' | 'muted' | 'danger'
}

/** The heading of a group of rows or controls inside a panel, dialog or page. */
export function SectionLabel({ children, tone = 'secondary' }: SectionLabelProps) {
  return (
    <Text variant="label" tone={tone} accessibilityRole="header">
      {children}
    </Text>
  )
}
