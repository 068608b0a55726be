import { useLocalSearchParams, useRouter } from 'expo-router'
import { useDeferredValue, useMemo } from 'react'
import { View } from 'react-native'
import { hh3PhotoKey } from '@/basics/photoKeys'
import { tr } from '@/i18n/tr'
import { AddPhotoButton } from '@/photos/buttons'
import { getHH3Banner } from '@/theme/hh3Banners'
import { ThemeScope, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { FactionBanner } from '@/ui/FactionBanner'
import { useOwnPicture } from '@/ui/factionArt'
import { Screen } from '@/ui/Screen'
import { useGoBack } from '@/ui/ScreenHeader'
import { SplitPane } from '@/ui/SplitView'
import { useWayToPage } from '@/ui/wayTo'
import { useHH3Data } from '../../data/pack'
import type { HH3Data, HH3Unit } from '../../data/records'
import { mixedArmouryIssues } from '../../lists/armouries'
import { validateConfig } from '../../lists/configChecks'
import { detachmentOf, detLegion, fillOfSlot, unitOfFill } from '../../lists/force'
import { offerCtxFor } from '../../lists/gates'
import { subUnitEntries } from '../../lists/modelCounts'
import { offeredGroups, unarmedIssues } from '../../lists/offers'
import { advantageNamed, LEGIONS_SHARED_LIST } from '../../lists/pack'
import type { HH3Detachment, HH3Fill, HH3Roster } from '../../lists/records'
import { isInPrimeSlot } from '../../lists/slots'
import { unitCost } from '../../lists/unitCost'
import { useForce } from '../../lists/useHH3Rosters'
import { askToRemoveUnit, duplicateUnit, type SlotRef, unitName } from '../editor/questions'
import { IssuePanel } from '../IssuePanel'
import { UnitNotLoaded } from '../UnitNotLoaded'
import { useHH3Theme } from '../useHH3Theme'
import { AdvantagePanel } from './AdvantagePanel'
import { useEditConfig } from './editConfig'
import { Price } from './Price'
import { isSubUnitCountVariable, modelsWithSizes, SquadSize } from './sizePanels'
import { FixedLoadout, optionalUpgrades, Wargear } from './Wargear'

interface ConfiguratorProps extends SlotRef {
  rosterId: string
  /**
   * Set if the unit is shown beside the list of slots, not on a page of its own. If the player duplicates the unit,
   * `onDuplicated` then opens the copy.
   */
  embedded?: boolean
  onDuplicated?: (copy: SlotRef) => void
}

export function HH3UnitConfigScreen() {
  const { rosterId, detKey, slotKey } =
    useLocalSearchParams<Record<'rosterId' | 'detKey' | 'slotKey', string>>()
  return <UnitConfigurator rosterId={rosterId} detKey={detKey} slotKey={slotKey} />
}

/** The page on which a unit of the force gets its size, its wargear and its advantage. */
export function UnitConfigurator({
  rosterId,
  detKey,
  slotKey,
  embedded = false,
  onDuplicated,
}: ConfiguratorProps) {
  const { data, ...load } = useHH3Data()
  const force = useForce(rosterId)
  const detachment = force && detachmentOf(force, detKey)
  const fill = fillOfSlot(detachment, slotKey)
  const legion = force && detLegion(force, detachment)
  const theme = useHH3Theme(legion)
  const photoKey = fill && hh3PhotoKey(fill.factionId, fill.unitId, legion)
  const photo = useOwnPicture(photoKey)
  if (!data || !force || !detachment || !fill) {
    return <UnitNotLoaded embedded={embedded} load={data ? undefined : load} />
  }
  const unit = unitOfFill(data, fill)
  const image = getHH3Banner(legion ?? LEGIONS_SHARED_LIST)
  const Frame = embedded ? SplitPane : Screen
  return (
    <ThemeScope theme={theme}>
      <Frame>
        <FactionBanner
          compact
          showBack={!embedded}
          overline={
            isInPrimeSlot(data, force, detachment, fill) ? `${fill.role}${tr(' · Prime')}` : fill.role
          }
          title={unitName(data, fill)}
          image={image}
          photo={photo}
          right={unit && <Price points={unitCost(unit, fill.config)} onArt={Boolean(image ?? photo)} />}
        />
        {photoKey && <AddPhotoButton photoKey={photoKey} title={unitName(data, fill)} />}
        {unit ? (
          <Choices data={data} force={force} detachment={detachment} fill={fill} unit={unit} />
        ) : (
          <IssuePanel issues={[tr('{unitId} no longer exists in the data', { unitId: fill.unitId })]} />
        )}
        <Actions
          data={data}
          force={force}
          fill={fill}
          unit={unit}
          legion={legion}
          place={{ detKey, slotKey }}
          embedded={embedded}
          onDuplicated={onDuplicated}
        />
      </Frame>
    </ThemeScope>
  )
}

interface ChoicesProps {
  data: HH3Data
  force: HH3Roster
  detachment: HH3Detachment
  fill: HH3Fill
  unit: HH3Unit
}

function Choices({ data, force, detachment, fill, unit }: ChoicesProps) {
  useThemeRepaint()
  const { config, slotKey } = fill
  const edit = useEditConfig(force.id, { detKey: detachment.key, slotKey }, unit)
  const context = useMemo(() => offerCtxFor(data, force, detachment, fill), [data, force, detachment, fill])
  const offers = useMemo(() => offeredGroups(unit, config, context), [unit, config, context])
  const issues = [
    ...validateConfig(unit, config, advantageNamed(data, fill.advantage)),
    ...unarmedIssues(unit, config, context),
    ...mixedArmouryIssues(unit, config, context),
  ]
  const upgrades = optionalUpgrades(unit, context)
  const fixed =
    !offers.length &&
    !upgrades.length &&
    !modelsWithSizes(unit, config).length &&
    !subUnitEntries(unit).some(({ sub }) => isSubUnitCountVariable(sub))
  // Render the panels below the fold a moment later.
  const rest = useDeferredValue(true, false)
  return (
    <>
      <IssuePanel issues={issues} testID="unit-issues" />
      <SquadSize unit={unit} config={config} edit={edit} />
      {(fill.advantage !== undefined || isInPrimeSlot(data, force, detachment, fill)) && (
        <AdvantagePanel data={data} force={force} detachment={detachment} fill={fill} unit={unit} />
      )}
      {fixed && <FixedLoadout unit={unit} />}
      {rest && <Wargear unit={unit} config={config} offers={offers} upgrades={upgrades} edit={edit} />}
    </>
  )
}

interface ActionsProps extends Pick<ConfiguratorProps, 'embedded' | 'onDuplicated'> {
  data: HH3Data
  force: HH3Roster
  fill: HH3Fill
  unit: HH3Unit | undefined
  legion: string | undefined
  place: SlotRef
}

function Actions({ data, force, fill, unit, legion, place, embedded, onDuplicated }: ActionsProps) {
  const router = useRouter()
  const wayTo = useWayToPage()
  const goBack = useGoBack()
  const { id } = force
  const name = unitName(data, fill)
  const datasheet = {
    id: fill.unitId,
    faction: fill.factionId,
    ...(legion && { legion }),
    roster: id,
    det: place.detKey,
    slot: place.slotKey,
  }
  const duplicate = () =>
    duplicateUnit(data, id, place, name, {
      onCopied: (copy) =>
        embedded
          ? onDuplicated?.(copy)
          : router.replace({ pathname: '/hh3/force/unit', params: { rosterId: id, ...copy } }),
    })
  const askToRemove = () => askToRemoveUnit(force, place, name, () => !embedded && goBack())
  return (
    <View style={styles.actions}>
      {unit && (
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('View Full Datasheet')}
          {...wayTo('unit/[id]', datasheet)}
        />
      )}
      {unit && (
        <AccentButton fullWidth variant="outline" title={tr('Duplicate This Unit')} onPress={duplicate} />
      )}
      <AccentButton
        fullWidth
        variant="ghost"
        accentColor={Palette.danger}
        title={tr('Remove This Unit')}
        onPress={askToRemove}
      />
    </View>
  )
}

const styles = themedSheet(() => ({
  actions: { gap: Spacing.two },
}))
