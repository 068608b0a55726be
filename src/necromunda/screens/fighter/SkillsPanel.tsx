import { memo, useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { IconButton } from '@/ui/IconButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { useSheetController } from '@/ui/sheetController'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { SKILL_SETS, skillById, skillName } from '../../data/skills'
import { forget, learnSkill } from '../../lists/fighter'
import type { EditFighter } from './editFighter'
import { LearnSkillSheet } from './LearnSkillSheet'

interface SkillsPanelProps {
  skills: readonly string[]
  edit: EditFighter
}

export const SkillsPanel = memo(function SkillsPanel({ skills, edit }: SkillsPanelProps) {
  useFactionTheme()
  const all = useSheetController<'all'>()
  const [open, setOpen] = useState<string>()
  return (
    <Panel title={tr('Skills')}>
      <View style={rowStyles.column}>
        {!skills.length && <Text tone="muted">{tr('No skills yet.')}</Text>}
        {skills.map((id) => (
          <Skill
            key={id}
            id={id}
            isOpen={id === open}
            onPress={() => setOpen(id === open ? undefined : id)}
            onRemove={() => edit((fighter) => forget(fighter, id))}
          />
        ))}
        <AccentButton fullWidth variant="outline" title={tr('Add a Skill')} {...all.way('all')} />
      </View>
      <LearnSkillSheet
        of={all}
        skills={skills}
        onLearn={(skill) => edit((fighter) => learnSkill(fighter, skill))}
      />
    </Panel>
  )
})

interface SkillProps {
  id: string
  isOpen: boolean
  onPress: () => void
  onRemove: () => void
}

/**
 * Expands to show what the skill does. Players can also enter skills that the app doesn't know: these have only a name,
 * and don't expand.
 */
function Skill({ id, isOpen, onPress, onRemove }: SkillProps) {
  const skill = skillById(id)
  const name = skillName(id)
  const set = SKILL_SETS.find((row) => row.id === skill?.set)
  return (
    <View style={styles.skill}>
      <View style={rowStyles.row}>
        <Pressable
          accessibilityRole="button"
          accessibilityState={{ expanded: isOpen }}
          disabled={!skill}
          hitSlop={8}
          onPress={onPress}
          style={[rowStyles.row, rowStyles.name]}
        >
          <Text variant="subheading" numberOfLines={skill && 1} style={styles.title}>
            {name}
          </Text>
          {set && (
            <View>
              <Tag small color={Palette.textMuted} label={tr(set.name).toUpperCase()} />
            </View>
          )}
        </Pressable>
        <IconButton icon="close" label={tr('Remove {name}', { name })} onPress={onRemove} />
      </View>
      {isOpen && skill && (
        <Text variant="bodySm" tone="secondary">
          {tr(skill.summary)}
        </Text>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  skill: {
    gap: Spacing.one,
    paddingVertical: Spacing.one,
    paddingHorizontal: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  title: { flexShrink: 1 },
}))
