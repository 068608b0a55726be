import { Fragment } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import {
  ReferenceCaption,
  ReferenceEntry,
  ReferenceLines,
  type ReferenceSection,
  ReferenceSections,
} from '@/ui/Reference'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SectionLabel } from '@/ui/SectionLabel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { ADVANCE_BANDS } from '../data/advances'
import { ADVANCE_AT, CHAMPION_AT, SPECIALIST_AT } from '../data/fighters'
import {
  NECRO_ACTIONS,
  NECRO_CAMPAIGN,
  NECRO_COMBAT,
  NECRO_END_PHASE,
  NECRO_RECOVERY,
  NECRO_SHOOTING,
  type NecroAction,
} from '../data/reference'
import { NECRO_SKILLS, SKILL_SETS } from '../data/skills'
import { BATTLE_CONDITIONS, BATTLE_STATUSES } from '../data/statuses'

const sections = (): ReferenceSection[] => [
  {
    key: 'status',
    title: tr('Statuses'),
    body: () => (
      <>
        {BATTLE_STATUSES.map(({ id, name, text }) => (
          <ReferenceEntry key={id} name={tr(name)} text={tr(text)} />
        ))}
        <SectionLabel tone="muted">{tr('Conditions')}</SectionLabel>
        {BATTLE_CONDITIONS.map(({ id, name, text }) => (
          <ReferenceEntry key={id} name={tr(name)} text={tr(text)} />
        ))}
      </>
    ),
  },
  {
    key: 'actions',
    title: tr('Actions'),
    body: () => (
      <>
        <ReferenceCaption>
          {tr(
            'Two actions an activation, each once; a double action takes both. Every action in a fight is a double one.',
          )}
        </ReferenceCaption>
        {NECRO_ACTIONS.map((action) => (
          <ReferenceEntry key={action.name} name={tr(action.name)} text={tr(action.text)}>
            <Cost cost={action.cost} />
          </ReferenceEntry>
        ))}
      </>
    ),
  },
  { key: 'shooting', title: tr('Shooting and Saves'), body: () => <ReferenceLines lines={NECRO_SHOOTING} /> },
  { key: 'combat', title: tr('Close Combat'), body: () => <ReferenceLines lines={NECRO_COMBAT} /> },
  { key: 'recovery', title: tr('Recovery'), body: () => <ReferenceLines lines={NECRO_RECOVERY} /> },
  { key: 'end', title: tr('End Phase'), body: () => <ReferenceLines lines={NECRO_END_PHASE} /> },
  { key: 'advances', title: tr('Advances'), body: () => <Advances /> },
  {
    key: 'skills',
    title: tr('Skills'),
    body: () =>
      SKILL_SETS.map((set) => (
        <Fragment key={set.id}>
          <SectionLabel tone="muted">{tr(set.name)}</SectionLabel>
          {NECRO_SKILLS.filter((skill) => skill.set === set.id).map(({ id, name, summary }) => (
            <ReferenceEntry key={id} name={name} text={tr(summary)} />
          ))}
        </Fragment>
      )),
  },
  { key: 'campaign', title: tr('Campaign'), body: () => <ReferenceLines lines={NECRO_CAMPAIGN} /> },
]

/** The rules in short, for use at the table. */
export const RulesScreen = () => (
  <Screen>
    <ScreenHeader showBack={false} title={tr('Rules')} overline={tr('Necromunda')} />
    <ReferenceSections sections={sections()} />
    <Text variant="caption" tone="muted" style={styles.foot}>
      {tr('A reminder at the table in our own words. Your rulebook has the full rules.')}
    </Text>
  </Screen>
)

function Cost({ cost }: Pick<NecroAction, 'cost'>) {
  if (!cost) return null
  if (cost === 'double') return <Tag small accent label={tr('DOUBLE')} />
  return <Tag small color={Palette.textMuted} label={cost === 'single' ? tr('SINGLE') : tr('FREE')} />
}

const Advances = () => (
  <>
    <ReferenceCaption>{tr('Roll 2D6 and take any choice of your roll or a lower one.')}</ReferenceCaption>
    {ADVANCE_BANDS.map(({ from, to, text }) => (
      <View key={from} style={rowStyles.row}>
        <View style={styles.band}>
          <Tag small accent label={from === to ? String(from) : `${from}-${to}`} />
        </View>
        <Text variant="bodySm" tone="secondary" style={rowStyles.name}>
          {tr(text)}
        </Text>
      </View>
    ))}
    <SectionLabel tone="muted">{tr('XP')}</SectionLabel>
    <Text variant="bodySm" tone="secondary">
      {tr('An advance at {list} XP.', { list: ADVANCE_AT.join(', ') })}
    </Text>
    <Text variant="bodySm" tone="secondary">
      {tr('A Prospect becomes a Specialist at {a} XP, a Ganger a Champion at {b}.', {
        a: SPECIALIST_AT,
        b: CHAMPION_AT,
      })}
    </Text>
    <Text variant="bodySm" tone="secondary">
      {tr(
        'No characteristic rises beyond 12" of Movement, 2+ for Weapon Skill and Ballistic Skill, a 3+ save, and 10 for all others.',
      )}
    </Text>
  </>
)

const styles = themedSheet(() => ({
  band: { minWidth: Spacing.five },
  foot: { textAlign: 'center' },
}))
