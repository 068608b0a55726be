import { useEffect, useState } from 'react'
import { ScrollView, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { onSystemChosen, systemQuestionOpen } from '@/prefs/gameSystems'
import { usePref } from '@/prefs/usePref'
import { lookChoiceOf } from '@/theme/appearance'
import { applyLookChoice, lookChoiceRows } from '@/theme/lookChoices'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { lookChosen } from '@/theme/themePrefs'
import { Palette, Radius, SheetMaxWidth, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Modal } from '@/ui/Modal'
import { OptionRowBody } from '@/ui/OptionRowBody'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetBackdrop } from '@/ui/SwipeSheet'

/** Whether to ask the player to choose a look: not before the game system is chosen, and never again on any device. */
function useLookQuestion(): [open: boolean, close: () => void] {
  const [chosen, setChosen] = usePref(lookChosen)
  const [due, setDue] = useState(false)
  useEffect(() => {
    // Subscribe before calling `systemQuestionOpen`: the player may choose a game system while it runs.
    const stopWaiting = onSystemChosen(() => setDue(true))
    void systemQuestionOpen().then((waiting) => {
      if (!waiting) setDue(true)
    })
    return stopWaiting
  }, [])
  return [due && !chosen, () => setChosen(true)]
}

/** Asks once which look the app should have. A tap on a look shows it behind the dialog at once. */
export function LookChooser() {
  const [open, close] = useLookQuestion()
  const theme = useFactionTheme()
  const current = lookChoiceOf(theme.look, theme.artOn)
  return (
    <Modal visible={open} transparent animationType="fade" onRequestClose={close}>
      <View style={styles.page}>
        <SheetBackdrop onPress={close} />
        <View style={styles.card}>
          <SheetHeader
            eyebrow={tr('APPEARANCE')}
            title={tr('Choose Your Look')}
            caption={tr('Tap one to try it. Change it any time in Settings.')}
          />
          <ScrollView style={styles.list} contentContainerStyle={styles.rows}>
            {lookChoiceRows().map(({ key, label, sub }) => (
              <OptionRowBody
                key={key}
                label={label}
                sub={sub}
                selected={key === current}
                onPress={() => applyLookChoice(key, theme)}
              />
            ))}
          </ScrollView>
          <View style={styles.foot}>
            <AccentButton title={tr('Continue')} onPress={close} />
          </View>
        </View>
      </View>
    </Modal>
  )
}

const styles = themedSheet(() => ({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: Spacing.four },
  card: {
    width: '100%',
    maxWidth: SheetMaxWidth,
    maxHeight: '100%',
    gap: Spacing.three,
    padding: Spacing.three,
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    borderRadius: Radius.lg,
    backgroundColor: Palette.surfaceElevated,
  },
  list: { flexGrow: 0, flexShrink: 1 },
  rows: { gap: Spacing.one },
  foot: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end' },
}))
