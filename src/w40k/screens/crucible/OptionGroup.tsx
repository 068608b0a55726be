import { memo, useMemo } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { FontFamily, Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { Stepper } from '@/ui/Stepper'
import { Text } from '@/ui/Text'
import type { CrucibleBook, CrucibleNode } from '@/w40k/data/crucible'
import type { CrucibleGroupView } from '@/w40k/lists/crucible/groupView'
import { crucibleOptionDetail } from '@/w40k/lists/crucible/optionDetail'
import { choiceLimitText, isBelowMinimum, optionGroupTitle } from './picks'

export type OnPickOption = (option: string, count: number) => void

interface OptionGroupProps {
  group: CrucibleGroupView
  depth: number
  texts: CrucibleBook['texts']
  severalModels: boolean
  onPick: OnPickOption
}

/** A group of options with the number that may be chosen, and the groups inside it. */
export function OptionGroup({ group, depth, ...shared }: OptionGroupProps) {
  useThemeRepaint()
  const { texts, severalModels, onPick } = shared
  const options = group.options.filter(({ visible }) => visible)
  if (!options.length && !group.groups.length) return null
  return (
    <View style={[styles.group, depth > 0 && styles.inner]}>
      <View style={styles.head}>
        <Text variant="label" tone={depth ? 'muted' : 'accent'} style={styles.title}>
          {tg(optionGroupTitle(group.node.name))}
        </Text>
        <Text variant="caption" tone={isBelowMinimum(group) ? 'warning' : 'muted'}>
          {choiceLimitText(group)}
        </Text>
      </View>
      {options.map(({ node, count, max }) => (
        <Option
          key={node.key}
          node={node}
          count={count}
          max={max}
          texts={texts}
          severalModels={severalModels}
          onPick={onPick}
        />
      ))}
      {group.groups.map((inner) => (
        <OptionGroup key={inner.node.key} group={inner} depth={depth + 1} {...shared} />
      ))}
    </View>
  )
}

interface OptionProps extends Omit<OptionGroupProps, 'group' | 'depth'> {
  node: CrucibleNode
  count: number
  max: number
}

/** Memoised: re-renders only when this option is picked or dropped. */
const Option = memo(function Option({ node, count, max, texts, severalModels, onPick }: OptionProps) {
  useThemeRepaint()
  const pick = (next: number) => onPick(node.key, next)
  const selected = count > 0
  const name = tg(node.name)
  return (
    <ChoiceRow
      accessibilityLabel={name}
      selected={selected}
      disabled={max > 1}
      onPress={() => pick(selected ? 0 : 1)}
      testID={`option-${node.key}`}
    >
      <View style={styles.main}>
        <View style={styles.head}>
          <Text variant="subheading" tone={selected ? 'accent' : 'primary'} style={styles.title}>
            {name}
          </Text>
          {node.pts ? (
            <Text variant="caption" tone="secondary">
              {tr('+{pts} pts', { pts: node.pts })}
            </Text>
          ) : null}
        </View>
        <Detail node={node} texts={texts} severalModels={severalModels} />
      </View>
      {max > 1 ? (
        <Stepper small value={count} min={0} max={max} name={name} onChange={pick} />
      ) : (
        <ChoiceCheck on={selected} />
      )}
    </ChoiceRow>
  )
})

function Detail({ node, texts, severalModels }: Pick<OptionProps, 'node' | 'texts' | 'severalModels'>) {
  const { text, weapons } = useMemo(
    () => crucibleOptionDetail(texts, node, severalModels),
    [texts, node, severalModels],
  )
  return (
    <>
      {text ? <RulesText inert variant="bodySm" tone="secondary" text={text} /> : null}
      {weapons.map(({ name, strip, keywords }, at) => (
        <Text key={at} variant="caption" tone="muted" style={styles.strip}>
          {(weapons.length > 1 ? joinWithColon(tg(name), '') : '') + strip + (keywords && `  ${keywords}`)}
        </Text>
      ))}
    </>
  )
}

const styles = themedSheet(() => ({
  group: { gap: Spacing.two },
  inner: { marginLeft: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  title: { flex: 1 },
  main: { flex: 1, minWidth: 0, gap: 2 },
  strip: { fontFamily: FontFamily.mono },
}))
