import type { ReactNode } from 'react'
import { tr } from '@/i18n/tr'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import { Setting } from './Setting'

interface OnOffSwitchProps {
  title: string
  on: boolean
  onChange: (on: boolean) => void
  /** Explains the current choice. */
  note: string
  /** The accessibility label for "On" and for "Off". */
  spoken: (label: string) => string
  /** Further controls that belong to the current choice. */
  children?: ReactNode
}

/** A setting with its name, its two choices and what the chosen one does. */
export function OnOffSwitch({ title, on, onChange, note, spoken, children }: OnOffSwitchProps) {
  const option = (value: 'on' | 'off', label: string) => ({ value, label, accessibilityLabel: spoken(label) })
  return (
    <Setting title={title}>
      <Segments
        options={[option('on', tr('On')), option('off', tr('Off'))]}
        value={on ? 'on' : 'off'}
        onChange={(value) => onChange(value === 'on')}
      />
      <Text variant="caption" tone="muted">
        {note}
      </Text>
      {children}
    </Setting>
  )
}
