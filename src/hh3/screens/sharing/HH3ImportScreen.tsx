import { useRouter } from 'expo-router'
import { useDeferredValue, useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { messageOf } from '@/backend/errors'
import { capital } from '@/basics/names'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { mayUseCamera } from '@/platform/qrCamera'
import { ThemeScope, useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Notice } from '@/ui/Notice'
import { Panel } from '@/ui/Panel'
import { PasteField } from '@/ui/PasteField'
import { QrScanner } from '@/ui/QrScanner'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useHH3Data } from '../../data/pack'
import type { HH3Data } from '../../data/records'
import { detachmentDef, factionById } from '../../lists/pack'
import type { HH3Detachment } from '../../lists/records'
import { rosterTotals } from '../../lists/rosterTotals'
import { warlordDetachmentShown } from '../../lists/slotFilling'
import { forces } from '../../lists/useHH3Rosters'
import { factionLabel } from '../../sharing/listText'
import { parseHH3List } from '../../sharing/readListText'
import { decodeHH3Share, hh3ShareToImport, type ImportedForce } from '../../sharing/shareCode'
import { HH3DataState } from '../DataState'
import { useHH3Theme } from '../useHH3Theme'
import { sideOf } from '../words'

type Reading = { found: ImportedForce } | { problem: string } | undefined

const notOurs = () =>
  tr('This does not read as a Quorvel Horus Heresy export. A 40k list imports from the Lists tab instead.')

/** Reads a code, or else a list as text. */
function read(data: HH3Data | undefined, text: string): Reading {
  if (!data || !text.trim()) return
  try {
    const code = decodeHH3Share(text)
    const found = code ? hh3ShareToImport(data, code) : parseHH3List(data, text)
    return found ? { found } : { problem: notOurs() }
  } catch (error) {
    return { problem: messageOf(error) }
  }
}

/** Imports a force that somebody has shared. */
export function HH3ImportScreen() {
  const { data, ...load } = useHH3Data()
  const [text, setText] = useState('')
  const asked = useDeferredValue(text)
  const reading = useMemo(() => read(data, asked), [data, asked])
  const found = reading && 'found' in reading ? reading.found : undefined
  return (
    <ThemeScope theme={useHH3Theme(found?.roster.legion)}>
      <Page
        text={text}
        onText={setText}
        problem={reading && 'problem' in reading ? reading.problem : undefined}
      >
        {data ? found && <Preview data={data} found={found} /> : <HH3DataState {...load} />}
      </Page>
    </ThemeScope>
  )
}

interface PageProps {
  text: string
  onText: (text: string) => void
  problem: string | undefined
  children: React.ReactNode
}

function Page({ text, onText, problem, children }: PageProps) {
  const { accent } = useFactionTheme().faction
  const [scanning, setScanning] = useState(false)
  const [refused, setRefused] = useState(false)
  const scan = async () => {
    setRefused(false)
    if (await mayUseCamera().catch(() => false)) setScanning(true)
    else setRefused(true)
  }
  const take = (code: string) => {
    if (!decodeHH3Share(code)) return false
    onText(code)
    return true
  }
  return (
    <Screen
      overlays={
        <QrScanner
          visible={scanning}
          onClose={() => setScanning(false)}
          onCode={take}
          hint={tr('Point at a Quorvel Horus Heresy force QR code')}
        />
      }
    >
      <ScreenHeader overline={tr('Horus Heresy')} title={tr('Import List')} />
      <Text variant="bodySm" tone="secondary">
        {tr(
          'Paste a Quorvel Horus Heresy list (the text export) and it parses automatically. Points are re-priced from the datasheets, never read from the paste.',
        )}
      </Text>
      <PasteField
        accessibilityLabel={tr('Army list')}
        onChangeText={onText}
        placeholder={tr('Paste your Horus Heresy list here…')}
        value={text}
      />
      <AccentButton
        variant="outline"
        title={tr('Scan a Quorvel QR code')}
        left={<Icon name="qr" size={18} color={accent} />}
        onPress={scan}
      />
      <Notice tone="danger" text={refused ? tr('Camera access is needed to scan a QR code.') : problem} />
      {children}
    </Screen>
  )
}

function Preview({ data, found: { roster, issues } }: { data: HH3Data; found: ImportedForce }) {
  useThemeRepaint()
  const router = useRouter()
  const taken = useRef(false)
  const { id, name, legion, allegiance, pointsLimit } = roster
  const { points, issues: breaches } = rosterTotals(data, roster)
  const faults = [...issues, ...breaches]
  const take = () => {
    // Ignore a second tap while the page is closing.
    if (taken.current) return
    taken.current = true
    forces.saveRoster(roster)
    router.replace({ pathname: '/hh3/force/[id]', params: { id } })
  }
  return (
    <Panel accent title={tr('Preview')}>
      <View style={styles.preview}>
        <View style={styles.line}>
          <Text variant="subheading" numberOfLines={1} style={styles.name}>
            {tg(name)}
          </Text>
          <Text variant="stat" tone="accent">
            {points}
          </Text>
        </View>
        <Text variant="caption" tone="muted">
          {tr('{v} · {v2} · {points} / {pointsLimit} pts', {
            v: tg(factionLabel(data, legion)),
            v2: sideOf(allegiance),
            points,
            pointsLimit,
          })}
        </Text>
        {roster.detachments
          .filter((detachment) => warlordDetachmentShown(data, roster, detachment))
          .map((detachment) => (
            <DetachmentLine key={detachment.key} data={data} detachment={detachment} />
          ))}
        {!faults.length && <Tag small accent label={tr('✓ Legal')} />}
        {faults.map((fault, at) => (
          // Include the index, since two units may have the same issue.
          <Text key={`${at} ${fault}`} variant="caption" tone="danger">
            {capital(fault)}
          </Text>
        ))}
        <AccentButton fullWidth title={tr('Import This Force')} onPress={take} />
      </View>
    </Panel>
  )
}

function DetachmentLine({ data, detachment }: { data: HH3Data; detachment: HH3Detachment }) {
  const { defId, legion, fills } = detachment
  const names = [detachmentDef(data, defId)?.name ?? defId]
  if (legion) names.push(factionById(data, legion)?.name ?? legion)
  const count = fills.length
  return (
    <View style={styles.line}>
      <Text variant="bodySm" style={styles.name}>
        {names.map(tg).join(' · ')}
      </Text>
      <Text variant="caption" tone="muted">
        {count ? trn(count, '{n} unit', '{n} units') : tr('empty')}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  preview: { gap: Spacing.two },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  name: { flex: 1 },
}))
