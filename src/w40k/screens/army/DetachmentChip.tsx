import { useRef, useState } from 'react'
import { View } from 'react-native'
import type { Rect } from '@/datasheets/cardPlacement'
import { KeywordCard } from '@/datasheets/KeywordCard'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgRule } from '@/i18n/content'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { DetachmentRule } from '@/w40k/data/records'

interface DetachmentChipProps {
  name: string
  rules: readonly DetachmentRule[]
}

/** A detachment's name. If its rules are known, a tap shows them. */
export function DetachmentChip({ name, rules }: DetachmentChipProps) {
  const chip = useRef<View>(null)
  const [anchor, setAnchor] = useState<Rect | null>(null)
  const entry = { title: name, text: '' }
  if (!rules.length) return <Tag small accent label={tg(name)} />
  return (
    <>
      <Pressable
        ref={chip}
        accessibilityRole="button"
        hitSlop={6}
        onPress={() =>
          chip.current?.measureInWindow((x, y, width, height) => setAnchor({ x, y, width, height }))
        }
      >
        <Tag small accent info label={tg(name)} />
      </Pressable>
      {anchor && (
        <KeywordCard
          entry={entry}
          anchor={anchor}
          body={<DetachmentRules rules={rules} />}
          onClose={() => setAnchor(null)}
        />
      )}
    </>
  )
}

function DetachmentRules({ rules }: Pick<DetachmentChipProps, 'rules'>) {
  useFactionTheme()
  return (
    <View style={styles.rules}>
      {rules.map(({ name, description }) => (
        <View key={name} style={styles.rule}>
          <Text variant="label" tone="accent">
            {tgRule(name)}
          </Text>
          <RulesText inert text={description} />
        </View>
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  rules: { gap: Spacing.three },
  rule: { gap: Spacing.one },
}))
