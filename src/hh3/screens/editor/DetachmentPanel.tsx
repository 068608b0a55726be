import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trc } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { HH3Data } from '../../data/records'
import { slotKeyInForce } from '../../datasheets/sheetRows'
import { detachmentName, listName, nextWarlordCourt, slotsInEditor } from '../../lists/editorRows'
import { detLegion, fillOfSlot, unitOfFill } from '../../lists/force'
import { detachmentDef } from '../../lists/pack'
import {
  type HH3Detachment,
  type HH3Roster,
  PRIMARY_DETACHMENT_KEY,
  WARLORD_DETACHMENT_KEY,
} from '../../lists/records'
import { warlordDetachmentShown } from '../../lists/slotFilling'
import { fillKey } from '../collection/forceCoverage'
import { useForceCoverage } from '../collection/ownership'
import { askToRemoveDetachment, type SlotRef, swapWarlordCourt } from './questions'
import { type SlotActions, SlotRow } from './SlotRow'

interface DetachmentPanelProps {
  data: HH3Data
  force: HH3Roster
  detachment: HH3Detachment
  /** The slots that a search has found, as `slotKeyInForce` writes them. */
  found: ReadonlySet<string> | undefined
  isChosen: (place: SlotRef) => boolean
  actions: SlotActions
}

/** A detachment with its slots, filled and empty. */
export function DetachmentPanel(props: DetachmentPanelProps) {
  const { data, force, detachment, found, isChosen, actions } = props
  useThemeRepaint()
  const owned = useForceCoverage(data, force)
  if (!warlordDetachmentShown(data, force, detachment)) return null
  const { key, legion } = detachment
  const slots = slotsInEditor(data, force, detachment).filter(
    ({ slotKey }) => !found || (fillOfSlot(detachment, slotKey) && found.has(slotKeyInForce(key, slotKey))),
  )
  if (found && !slots.length) return null
  const name = tg(detachmentName(data, detachment))
  return (
    <Panel accent title={name} headerRight={<HeadAction data={data} force={force} detachment={detachment} />}>
      <View style={styles.slots}>
        {legion !== undefined && (
          <Text variant="bodySm" tone="accent">
            {listName(data, legion)}
          </Text>
        )}
        {slots.map(({ slotKey, role, prime, restriction }) => {
          const fill = fillOfSlot(detachment, slotKey)
          const ownership = owned?.byUnit.get(fillKey(key, slotKey))
          return (
            <SlotRow
              key={slotKey}
              detKey={key}
              slotKey={slotKey}
              role={role}
              prime={prime}
              restriction={restriction}
              fill={fill}
              unit={fill && unitOfFill(data, fill)}
              chosen={isChosen({ detKey: key, slotKey })}
              ownership={ownership}
              legion={detLegion(force, detachment)}
              actions={actions}
            />
          )
        })}
      </View>
    </Panel>
  )
}

type HeadActionProps = Pick<DetachmentPanelProps, 'data' | 'force' | 'detachment'>

/** Removes the detachment or changes the warlord court; if neither is possible, shows what kind it is. */
function HeadAction({ data, force, detachment }: HeadActionProps) {
  const { key, defId } = detachment
  if (key !== PRIMARY_DETACHMENT_KEY && key !== WARLORD_DETACHMENT_KEY) {
    return (
      <AccentButton
        size="sm"
        variant="ghost"
        accentColor={Palette.danger}
        title={tr('Remove')}
        accessibilityLabel={tr('Remove {name}', { name: tg(detachmentName(data, detachment)) })}
        onPress={() => askToRemoveDetachment(data, force, detachment)}
      />
    )
  }
  const kind = detachmentDef(data, defId)?.kind
  const court = key === WARLORD_DETACHMENT_KEY ? nextWarlordCourt(data, force) : undefined
  if (court) {
    return (
      <AccentButton
        size="sm"
        variant="outline"
        title={tg(court.name)}
        accessibilityLabel={tr('Fight under {name}', { name: tg(court.name) })}
        onPress={singleTap(() => swapWarlordCourt(data, force))}
      />
    )
  }
  if (!kind) return null
  const label = kind === 'primary' ? trc('detachment', 'Primary') : kind === 'warlord' ? tr('Optional') : kind
  return <Tag small label={label} />
}

const styles = themedSheet(() => ({ slots: { gap: Spacing.one + 2 } }))
