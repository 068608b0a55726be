import { Text } from './Text'

export interface SectionLabelProps {
  children: string
  /** `muted` for a subsection; `danger` for a section that still lacks something. */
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
