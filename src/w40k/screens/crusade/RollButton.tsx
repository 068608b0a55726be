import { useState } from 'react'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import type { RolledRule } from '@/w40k/data/crusadeTables'
import { ruleLabel } from './RuleChoice'

interface RollButtonProps {
  title: string
  /** Names of the rules that are chosen in the table below the button. */
  picked: readonly (string | undefined)[]
  /** Rolls, and chooses the result in the table. */
  onRoll: () => readonly RolledRule[]
}

/** Rolls on a table and shows the result below the button. */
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
