import { type ReactNode, useMemo } from 'react'
import { View } from 'react-native'
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context'
import { useStore } from 'zustand'
import { tr } from '@/i18n/tr'
import { unsaved } from '@/platform/unsaved'
import { acknowledgeDamagedData, damage } from '@/sync/damage'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { PromptCard } from './PromptCard'

/** All pages, with a notice above them while the player's changes can't be stored on this device. */
export function PagesWithSaveNotice({ children }: { children: ReactNode }) {
  const isRefused = useStore(unsaved, (state) => state.isRefused)
  const insets = useSafeAreaInsets()
  const left = useMemo(() => (isRefused ? { ...insets, top: 0 } : insets), [insets, isRefused])
  return (
    <View style={FILL}>
      {isRefused ? <SaveNotice top={insets.top} /> : null}
      <View style={FILL}>
        <SafeAreaInsetsContext value={left}>{children}</SafeAreaInsetsContext>
      </View>
    </View>
  )
}

const FILL = { flex: 1 }

function SaveNotice({ top }: { top: number }) {
  useThemeRepaint()
  return (
    <View role="alert" style={[styles.notice, { paddingTop: top + Spacing.two }]}>
      <Text variant="bodySm" tone="danger">
        {tr(
          'Your last changes aren’t saved yet: this device can’t store them. Free some space and keep the app open; it will try again.',
        )}
      </Text>
    </View>
  )
}

/** Tells the player once that something stored could not be read completely. */
export function DamagedDataNotice() {
  const isFound = useStore(damage, (state) => state.isFound)
  return (
    <PromptCard visible={isFound} onRequestClose={acknowledgeDamagedData}>
      <SheetHeader
        eyebrow={tr('THIS DEVICE')}
        title={tr('Something Couldn’t Be Read')}
        caption={tr(
          'Some data on this device was damaged. Everything else is here, and the damaged part is set aside. Whatever is in your account comes back with the next sync.',
        )}
      />
      <AccentButton fullWidth title={tr('Got It')} onPress={acknowledgeDamagedData} />
    </PromptCard>
  )
}

const styles = themedSheet(() => ({
  notice: {
    paddingHorizontal: Spacing.three,
    paddingBottom: Spacing.two,
    borderBottomWidth: 1,
    borderColor: Palette.danger,
    backgroundColor: Palette.surface,
  },
}))
