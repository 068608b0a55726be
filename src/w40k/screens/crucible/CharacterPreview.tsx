import { memo } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { weaponStrip } from '@/i18n/weaponStrip'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { FontFamily, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { Datasheet } from '@/w40k/data/records'
import { characterUnitFields } from '@/w40k/lists/crucible/builds'
import type { Roster } from '@/w40k/lists/records'
import { AbilitiesPart, KeywordsPart, ProfilePart } from '../editor/DatasheetParts'

interface CharacterPreviewProps {
  roster: Roster
  sheet: Datasheet
  alliedFactionId?: string
}

/** The character as it would appear in the list. */
export const CharacterPreview = memo(function CharacterPreview(props: CharacterPreviewProps) {
  useThemeRepaint()
  const { roster, sheet, alliedFactionId } = props
  const unit = {
    uid: '__crucible__',
    ...characterUnitFields(sheet),
    ...(alliedFactionId && { alliedFactionId }),
  }
  const ranged = sheet.weapons.filter(({ kind }) => kind === 'ranged')
  const others = sheet.weapons.filter(({ kind }) => kind !== 'ranged')
  return (
    <Panel title={tr('Datasheet')}>
      <View style={styles.parts}>
        <ProfilePart roster={roster} unit={unit} />
        {[...ranged, ...others].map((weapon) => (
          <View key={`${weapon.kind} ${weapon.name}`}>
            <Text variant="bodySm">{tg(weapon.name)}</Text>
            <Text variant="caption" tone="muted" style={styles.strip}>
              {[weaponStrip(weapon), weapon.keywords.map(tg).join(', ')].filter(Boolean).join('  ')}
            </Text>
          </View>
        ))}
        <AbilitiesPart roster={roster} unit={unit} />
        <KeywordsPart roster={roster} unit={unit} />
      </View>
    </Panel>
  )
})

const styles = themedSheet(() => ({
  parts: { gap: Spacing.three },
  strip: { fontFamily: FontFamily.mono },
}))
