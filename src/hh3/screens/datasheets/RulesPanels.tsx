/*
 * Draws the panels for special rules and for gambits, both as lists of the same name, note and
 * text block. SpecialRules splits what it gets into a line of trait tags, the full entries and,
 * under a heading of their own, the quiet entries that aren't in effect. Each panel renders
 * nothing if it has no entries, so the parent can mount it without a check.
 */
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { HH3Gambit } from '../../battle/challenges'
import type { HH3ConditionalRule } from '../../data/records'
import { bearersNote, describeRuleWhen, type RuleEntry, sourceNote } from '../../lists/rulesInEffect'

interface SpecialRulesProps {
  /** The unit's rules, as printed or as they are in its force. */
  rules: readonly RuleEntry[]
  /** Rules that the unit could still gain or lose. */
  others: readonly HH3ConditionalRule[]
  /**
   * Chooses the heading above `others`: "Not earned by this force" if true, "Granted by the army"
   * if false. It doesn't filter anything.
   */
  inForce: boolean
}

/**
 * For the entries in `others`, the note is built from a copy of the rule whose source is replaced
 * by its condition, so it tells when the rule would apply. An entry with `hides` is one that the
 * unit would lose: it reads "Loses ..." and has no text.
 */
export function SpecialRules({ rules, others, inForce }: SpecialRulesProps) {
  // Must stay above the early return, since React needs the same hooks in each render, also when
  // the lists change from empty to filled.
  useThemeRepaint()
  if (!rules.length && !others.length) return null
  // A trait with a description appears twice, as a tag and as a full entry with its text. One
  // without a description is just a tag. Tags are keyed by name, so a trait may occur once in
  // `rules`.
  const traits = rules.filter(({ kind }) => kind === 'trait')
  return (
    <Panel accent title={tr('Special Rules')}>
      <View style={styles.rules}>
        {traits.length > 0 && (
          <View style={styles.traits}>
            <Text variant="caption" tone="muted">
              {tr('Traits')}
            </Text>
            {traits.map((trait) => (
              <Tag key={trait.name} small accent label={tg(trait.name) + bearersNote(trait)} />
            ))}
          </View>
        )}
        {rules
          .filter(({ kind, description }) => kind !== 'trait' || description)
          .map((rule, at) => (
            <Rule
              key={`${at} ${rule.name}`}
              name={tg(rule.name)}
              note={bearersNote(rule) + sourceNote(rule)}
              text={rule.description}
            />
          ))}
        {others.length > 0 && (
          <Text variant="label" tone="secondary" accessibilityRole="header" style={styles.others}>
            {inForce ? tr('Not earned by this force') : tr('Granted by the army')}
          </Text>
        )}
        {others.map((rule, at) => (
          <Rule
            key={`${at} ${rule.name}`}
            quiet
            name={rule.hides ? tr('Loses {name}', { name: rule.name }) : tg(rule.name)}
            note={bearersNote(rule) + sourceNote({ ...rule, source: describeRuleWhen(rule.when) })}
            text={rule.hides ? undefined : rule.description}
          />
        ))}
      </View>
    </Panel>
  )
}

interface RuleProps {
  name: string
  /** Which models have the rule, and what it comes from. */
  note?: string
  /**
   * If missing or empty, the block is just its name and note.
   */
  text?: string
  /** Whether the rule isn't in effect. */
  quiet?: boolean
}

/**
 * The note is nested in the name's text, so it continues on the same line and wraps with it. An
 * empty note counts as none, which allows callers to join two notes that may both be empty.
 */
const Rule = ({ name, note, text, quiet = false }: RuleProps) => (
  <View style={styles.rule}>
    <Text variant="subheading" tone={quiet ? 'secondary' : 'accent'}>
      {name}
      {note ? (
        <Text variant="caption" tone="muted">
          {note}
        </Text>
      ) : null}
    </Text>
    {text ? <RulesText variant="bodySm" tone={quiet ? 'muted' : 'secondary'} text={text} /> : null}
  </View>
)

/** The unit's gambits, without the core gambits that every unit has. */
export function Gambits({ gambits }: { gambits: readonly HH3Gambit[] }) {
  useThemeRepaint()
  // The names serve as keys below, so no two gambits of a unit may share one.
  if (!gambits.length) return null
  return (
    <Panel accent title={tr('Gambits')}>
      <View style={styles.rules}>
        {gambits.map(({ name, effect }) => (
          <Rule key={name} name={tg(name)} text={effect} />
        ))}
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  rules: { gap: Spacing.three },
  rule: { gap: Spacing.half },
  traits: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.one + 2 },
  others: { marginTop: Spacing.one },
}))
