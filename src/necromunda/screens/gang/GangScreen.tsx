import { useLocalSearchParams } from 'expo-router'
import { View } from 'react-native'
import { joinWithColon, tr } from '@/i18n/tr'
import { RosterOrGangActions } from '@/lists/RosterOrGangActions'
import { UnreadableListsNotice } from '@/lists/UnreadableListsNotice'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { AutoSaveField } from '@/ui/AutoSaveField'
import { confirm } from '@/ui/confirm'
import { LinkButton } from '@/ui/LinkButton'
import { NotFound } from '@/ui/NotFound'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { type SheetController, SheetHost, useSheetController } from '@/ui/sheetController'
import { tradingPoints } from '../../data/campaign'
import { factionName } from '../../data/factions'
import { fighterName, type GangCurrency, gangRating, needsDoctor, nextCycle } from '../../lists/gang'
import { gangs, useGang, useNecromunda } from '../../lists/gangs'
import type { NecroGang } from '../../lists/records'
import { gangText } from '../../lists/shareCode'
import { awayFighterText, newEntryIdAndTime } from '../words'
import { EditSheet } from './EditSheet'
import { FightersPanel } from './FightersPanel'
import { GangFigure } from './GangFigure'
import { LogPanel } from './LogPanel'
import { MoveSheet } from './MoveSheet'
import { TacticsPanel, TextListPanel } from './PossessionPanels'
import { RecruitSheet } from './RecruitSheet'

/** The page of a gang between its battles. */
export function GangScreen() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const gang = useGang(id)
  const loaded = useNecromunda((state) => state.loaded)
  usePageEffect(() => gangs.watch(id), [id])
  if (!gang) {
    return (
      <NotFound title={tr('Gang')} text={loaded ? tr('This gang is not on this device.') : tr('Loading…')} />
    )
  }
  return <Gang key={id} gang={gang} />
}

function Gang({ gang }: { gang: NecroGang }) {
  const { id, name, factionId, fighters, territories, stash, tactics, log, notes } = gang
  const funds = useSheetController<GangCurrency>()
  const recruits = useSheetController<'new'>()
  const identity = useSheetController<'edit'>()
  const trouble = useNecromunda((state) => state.trouble)
  return (
    <Screen
      overlays={
        <>
          <SheetHost of={funds}>
            {(field, isOpen) => (
              <MoveSheet visible={isOpen} gangId={id} field={field} onClose={funds.close} />
            )}
          </SheetHost>
          <SheetHost of={identity}>
            {(_, isOpen) => <EditSheet visible={isOpen} gang={gang} onClose={identity.close} />}
          </SheetHost>
          <SheetHost of={recruits}>
            {(_, isOpen) => <RecruitSheet visible={isOpen} gang={gang} onClose={recruits.close} />}
          </SheetHost>
        </>
      }
    >
      <ScreenHeader
        title={name}
        overline={tr(factionName(factionId))}
        right={
          <LinkButton
            small
            label={tr('EDIT')}
            accessibilityLabel={joinWithColon(tr('EDIT'), name)}
            {...identity.way('edit')}
          />
        }
      />
      <UnreadableListsNotice trouble={trouble} />
      <Standing gang={gang} funds={funds} />
      <FightersPanel gangId={id} fighters={fighters} recruits={recruits} />
      <TextListPanel
        gangId={id}
        field="territories"
        items={territories}
        title={tr('Territories')}
        placeholder={tr('Add a territory')}
      />
      <TextListPanel
        gangId={id}
        field="stash"
        items={stash}
        title={tr('Stash')}
        placeholder={tr('Add gear')}
      />
      <TacticsPanel gangId={id} tactics={tactics} />
      <LogPanel log={log} />
      <Panel title={tr('Gang Notes')}>
        <AutoSaveField
          multiline
          label={tr('Gang Notes')}
          placeholder={tr('House rules, rivalries, the gang’s story')}
          stored={notes}
          onSave={(text) => gangs.edit(id, ({ notes: _, ...now }) => (text ? { ...now, notes: text } : now))}
        />
      </Panel>
      <RosterOrGangActions
        name={name}
        eyebrow={tr('NECROMUNDA')}
        shareLabel={tr('Share Gang')}
        text={() => gangText(gang)}
        deleteLabel={tr('Delete Gang')}
        losses={{
          here: tr('The gang, its fighters, its games and its log are deleted from this device.'),
          everywhere: tr(
            'The gang, its fighters, its games and its log are deleted from this device and from your account.',
          ),
        }}
        isInBattle={() => gangs.isInBattle(id)}
        onDelete={() => gangs.remove(id)}
      />
    </Screen>
  )
}

function Standing({ gang, funds }: { gang: NecroGang; funds: SheetController<GangCurrency> }) {
  const { fighters, credits, reputation, cycle } = gang
  return (
    <Panel accent>
      <View style={rowStyles.roomy}>
        <View style={styles.figures}>
          <GangFigure label={tr('Rating')} value={gangRating(fighters)} />
          <GangFigure label={tr('Credits')} value={credits} {...funds.way('credits')} />
          <GangFigure label={tr('Reputation')} value={reputation} {...funds.way('reputation')} />
          <GangFigure isLong label={tr('Trading Points')} value={tradingPoints(fighters)} />
          <GangFigure label={tr('Cycle')} value={cycle} />
        </View>
        <View style={rowStyles.pills}>
          <AccentButton size="sm" variant="outline" title={tr('Credits')} {...funds.way('credits')} />
          <AccentButton size="sm" variant="outline" title={tr('Reputation')} {...funds.way('reputation')} />
          <AccentButton
            size="sm"
            variant="outline"
            title={tr('Next Cycle')}
            onPress={() => askForNextCycle(gang)}
          />
        </View>
      </View>
    </Panel>
  )
}

/** Asks before the next cycle begins. Names the fighters that need the doc, since this cycle is their last chance. */
const askForNextCycle = ({ id, cycle, fighters }: NecroGang) =>
  confirm({
    eyebrow: tr('NECROMUNDA'),
    title: tr('Begin cycle {n}?', { n: cycle + 1 }),
    message: fighters
      .filter(needsDoctor)
      .map((fighter) => `${fighterName(fighter)} · ${awayFighterText(fighter)}`)
      .join('\n'),
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Next Cycle'), onPress: () => gangs.edit(id, (now) => nextCycle(now, newEntryIdAndTime())) },
    ],
  })

const styles = themedSheet(() => ({
  figures: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.two, rowGap: Spacing.two },
}))
