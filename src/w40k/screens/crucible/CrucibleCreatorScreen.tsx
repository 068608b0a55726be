import { useLocalSearchParams } from 'expo-router'
import { memo, useCallback, useDeferredValue, useMemo, useRef } from 'react'
import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import { tg } from '@/i18n/content'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader, useGoBack } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { usePageFaction } from '@/ui/usePageFaction'
import type { CrucibleArchetype } from '@/w40k/data/crucible'
import { getUnit, rosterEdition } from '@/w40k/data/registry'
import { crucibleBook } from '@/w40k/lists/crucible/books'
import {
  type CrucibleBuildView,
  characterUnitFields,
  crucibleArchetype,
  crucibleIdFor,
  evaluateCrucibleBuild,
} from '@/w40k/lists/crucible/builds'
import { CRUCIBLE_MAX_PER_ARMY, decodeCrucibleId, isCrucibleId } from '@/w40k/lists/formats/crucibleIds'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { CharacterPreview } from './CharacterPreview'
import { type OnPickOption, OptionGroup } from './OptionGroup'
import { pickOption } from './picks'

const LONGEST_NAME = 60
const NO_PICKS = {}

/** Page on which the player builds a character from an archetype, or edits one that the list already has. */
export function CrucibleCreatorScreen() {
  const { id = '', archetype: key = '', uid } = useLocalSearchParams<Record<string, string>>()
  const { roster, loaded } = useRosters((state) => ({ roster: state.getRoster(id), loaded: state.loaded }))
  const edited = roster?.units.find((unit) => unit.uid === uid)
  const factionId = edited?.alliedFactionId ?? roster?.factionId ?? ''
  usePageFaction(roster?.factionId, roster?.colour)
  const archetype = crucibleArchetype(factionId, key)
  if (roster && archetype) {
    return (
      <Creator
        key={`${id} ${key} ${uid}`}
        roster={roster}
        edited={edited}
        factionId={factionId}
        archetype={archetype}
      />
    )
  }
  return (
    <Screen stickyHeader={<ScreenHeader title={tr('Crucible of Champions')} />}>
      {loaded && (
        <Panel>
          <Text tone="secondary">{tr('This archetype is not in the current data.')}</Text>
        </Panel>
      )}
    </Screen>
  )
}

interface CreatorProps {
  roster: Roster
  edited?: RosterUnit
  factionId: string
  archetype: CrucibleArchetype
}

function Creator({ roster, edited, factionId, archetype }: CreatorProps) {
  const saved = useMemo(() => decodeCrucibleId(edited?.unitId ?? ''), [edited])
  const before = { picks: saved?.picks ?? NO_PICKS, name: saved?.name ?? '' }
  const draft = useDraft(`character ${roster.id} ${archetype.key} ${edited?.uid}`, before, before)
  const { picks, name } = draft.form
  const { addUnit, updateUnit } = useRosters((state) => ({
    addUnit: state.addUnit,
    updateUnit: state.updateUnit,
  }))
  const goBack = useGoBack()
  const { detachmentNames: detachments } = roster
  const build = useMemo(
    () => evaluateCrucibleBuild(factionId, { archetype: archetype.key, picks }, { detachments })!,
    [factionId, archetype, picks, detachments],
  )
  const latest = useRef({ build, change: draft.change })
  latest.current = { build, change: draft.change }
  const onPick: OnPickOption = useCallback((option, count) => {
    const { build, change } = latest.current
    const { groups, models } = build.result
    const every = [...groups, ...models.flatMap((model) => model.groups)]
    change((form) => ({ ...form, picks: pickOption(form.picks, every, option, count) }))
  }, [])
  const others = roster.units.filter(({ unitId, uid }) => isCrucibleId(unitId) && uid !== edited?.uid)
  const full = others.length >= CRUCIBLE_MAX_PER_ARMY
  const { errors, points } = build.result
  const blocked = errors.length > 0 || full

  const save = () => {
    const sheet = getUnit(rosterEdition(roster), factionId, crucibleIdFor(archetype.key, build, name))
    if (!sheet) return
    const fields = characterUnitFields(sheet)
    const done = edited
      ? updateUnit(roster.id, edited.uid, { ...fields, wargearPoints: undefined })
      : addUnit(roster.id, fields)
    if (!done) return
    draft.forget()
    goBack()
  }

  const archetypeName = tg(archetype.name)
  const cost = (
    <View style={styles.cost} testID="character-points">
      <Text variant="stat" tone="accent">
        {points}
      </Text>
      <Text variant="label" tone="muted">
        {tr('PTS')}
      </Text>
    </View>
  )
  return (
    <Screen
      stickyHeader={
        <ScreenHeader
          overline={tr('Crucible of Champions')}
          title={edited ? tr('Edit {name}', { name: tg(edited.name) }) : archetypeName}
          right={cost}
        />
      }
    >
      <DraftNotice of={draft} />
      <Panel title={tr('Character')}>
        <View style={styles.panel}>
          <TextField
            accessibilityLabel={tr('Name your {name}', { name: archetypeName })}
            placeholder={tr('Name your {name}', { name: archetypeName })}
            returnKeyType="done"
            value={name}
            onChangeText={(text) =>
              draft.change({ name: cutText(text.replace(/[: ]+/g, ' '), LONGEST_NAME) })
            }
          />
          <Text variant="caption" tone="secondary">
            {tr('{name} · up to {CRUCIBLE_MAX_PER_ARMY} in an army, none with an Enhancement', {
              name: archetypeName,
              CRUCIBLE_MAX_PER_ARMY,
            })}
          </Text>
          {errors.map((error) => (
            <Text key={error} variant="bodySm" tone="warning">
              {`• ${tg(error)}`}
            </Text>
          ))}
          {full && (
            <Text variant="bodySm" tone="warning">
              {tr('• {CRUCIBLE_MAX_PER_ARMY} Crucible characters are already in this army', {
                CRUCIBLE_MAX_PER_ARMY,
              })}
            </Text>
          )}
          <AccentButton
            fullWidth
            title={edited ? tr('Save character') : tr('Add to army')}
            disabled={blocked}
            onPress={save}
          />
        </View>
      </Panel>
      <Options build={build} factionId={factionId} onPick={onPick} />
      <Preview
        build={build}
        roster={roster}
        factionId={factionId}
        archetype={archetype.key}
        alliedFactionId={edited?.alliedFactionId}
      />
    </Screen>
  )
}

interface OptionsProps {
  build: CrucibleBuildView
  factionId: string
  onPick: OnPickOption
}

/** Memoised: typing the name doesn't re-render the options. */
const Options = memo(function Options({ build, factionId, onPick }: OptionsProps) {
  const { groups, models } = build.result
  useThemeRepaint()
  const shared = { texts: crucibleBook(factionId).texts, severalModels: models.length > 1, onPick }
  return (
    <>
      <Panel title={tr('Build')}>
        <View style={styles.groups}>
          {groups.map((group) => (
            <OptionGroup key={group.node.key} group={group} depth={0} {...shared} />
          ))}
        </View>
      </Panel>
      {models
        .filter((model) => model.groups.length)
        .map((model) => (
          <Panel key={model.node.key} title={tg(model.node.name)}>
            <View style={styles.groups}>
              {model.groups.map((group) => (
                <OptionGroup key={group.node.key} group={group} depth={1} {...shared} />
              ))}
            </View>
          </Panel>
        ))}
    </>
  )
})

interface PreviewProps extends Pick<OptionsProps, 'build' | 'factionId'> {
  roster: Roster
  archetype: string
  alliedFactionId?: string
}

/**
 * Deferred, so that taps respond first. Uses an empty name, so that typing one doesn't create a datasheet for each
 * letter.
 */
const Preview = memo(function Preview({ build, archetype, factionId, ...place }: PreviewProps) {
  const shown = useDeferredValue(build)
  const sheet = getUnit(rosterEdition(place.roster), factionId, crucibleIdFor(archetype, shown, ''))
  return sheet && <CharacterPreview sheet={sheet} {...place} />
})

const styles = themedSheet(() => ({
  cost: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.one },
  panel: { gap: Spacing.twoAndHalf },
  groups: { gap: Spacing.four },
}))
