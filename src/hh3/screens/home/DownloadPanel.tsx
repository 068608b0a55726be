import { View } from 'react-native'
import type { DownloadProgress } from '@/backend/timeLimits'
import { tr, withLocalDecimals } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { Download } from './useHH3DataDownload'

/** Percentage that the bar shows while the real progress is still unknown. */
const FIRST_PERCENT = 8

const percentOf = (progress: DownloadProgress | undefined): number | undefined =>
  progress && progress.total > 0
    ? Math.min(100, Math.round((progress.received / progress.total) * 100))
    : undefined

const sizeOf = (progress: DownloadProgress | undefined): string =>
  progress && progress.total > 0
    ? tr('{toFixed} MB', { toFixed: withLocalDecimals((progress.total / 1024 / 1024).toFixed(1)) })
    : tr('about 6 MB')

export function DownloadPanel({ progress, error, start }: Download) {
  const { accent } = useFactionTheme().faction
  if (error) {
    return (
      <Panel accent title={tr('Download Failed')}>
        <View style={styles.content}>
          <Text>{error}</Text>
          <AccentButton fullWidth title={tr('Try Again')} onPress={start} />
        </View>
      </Panel>
    )
  }
  const percent = percentOf(progress)
  return (
    <Panel accent title={tr('Downloading Datasheets')}>
      <View style={styles.content}>
        <Text>
          {tr('The datasheets download once ({v}) and then work offline.', { v: sizeOf(progress) })}
        </Text>
        <View style={styles.track}>
          <View style={[styles.bar, { width: `${percent ?? FIRST_PERCENT}%`, backgroundColor: accent }]} />
        </View>
        {percent !== undefined && (
          <Text variant="caption" tone="muted">
            {`${percent}%`}
          </Text>
        )}
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  content: { gap: Spacing.two },
  track: { height: 8, borderRadius: Radius.pill, overflow: 'hidden', backgroundColor: Palette.surfaceHigh },
  bar: { height: '100%', borderRadius: Radius.pill },
}))
