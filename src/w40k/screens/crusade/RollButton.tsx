import { useState } from 'react'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import type { RolledRule } from '@/w40k/data/crusadeTables'
import { ruleLabel } from './RuleChoice'

interface RollButtonProps {
  title: string
  /** The names that are chosen in the table below. */
  picked: readonly (string | undefined)[]
  /** Chooses what it gives. */
  onRoll: () => readonly RolledRule[]
}

/** Rolls on a table and says at once what came up: its row may lie beyond the edge of the sheet. */
export function RollButton({ title, picked, onRoll }: RollButtonProps) {
  const [rolled, setRolled] = useState<readonly RolledRule[]>([])
  const shown = rolled.filter(({ name }) => picked.includes(name))
  return (
    <>
      <AccentButton fullWidth variant="outline" title={title} onPress={() => setRolled(onRoll())} />
      {shown.length > 0 && (
        <Text variant="bodySm" tone="accent" accessibilityLiveRegion="polite">
          {shown.map(ruleLabel).join(' · ')}
        </Text>
      )}
    </>
  )
}
