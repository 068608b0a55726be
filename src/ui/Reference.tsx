import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { useCollapsedGroups } from './Collapsible'
import { Panel } from './Panel'
import { rowStyles } from './rowStyles'
import { Text } from './Text'

// The building blocks of a game's rules page.

export interface ReferenceSection {
  key: string
  title: string
  /** Called once the section is open. */
  body: () => ReactNode
}

/** Collapsible sections, of which the first is open at the start. */
export function ReferenceSections({ sections }: { sections: readonly ReferenceSection[] }) {
  const { isOpen, toggle } = useCollapsedGroups()
  return sections.map(({ key, title, body }, at) => {
    const first = at === 0
    const open = isOpen(key, first)
    return (
      <Panel
        key={key}
        accent={first}
        title={title}
        collapsible
        collapsed={!open}
        onCollapsedChange={() => toggle(key, first)}
      >
        {open && <View style={rowStyles.column}>{body()}</View>}
      </Panel>
    )
  })
}

export const ReferenceCaption = ({ children }: { children: string }) => (
  <Text variant="caption" tone="muted">
    {children}
  </Text>
)

/** Sentences from the rules' tables, in English; translated when shown. */
export const ReferenceLines = ({ lines }: { lines: readonly string[] }) =>
  lines.map((line) => (
    <Text key={line} variant="bodySm">
      {`• ${tr(line)}`}
    </Text>
  ))

interface ReferenceEntryProps {
  name: string
  text: string
  /** Shown at the end of the first line. */
  children?: ReactNode
}

export function ReferenceEntry({ name, text, children }: ReferenceEntryProps) {
  useThemeRepaint()
  return (
    <View>
      <View style={rowStyles.row}>
        <Text variant="subheading" style={children ? rowStyles.name : undefined}>
          {name}
        </Text>
        {children}
      </View>
      <Text variant="bodySm" tone="secondary">
        {text}
      </Text>
    </View>
  )
}
