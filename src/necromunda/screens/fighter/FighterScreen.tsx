/*
 * Shows one fighter from the gang store and lets the player edit every part of it. The page itself
 * reads just the names for its header and the loading state, while an inner component follows the
 * fighter and hands each panel the fields that it needs. Changes flow back as functions: a panel
 * calls `edit`, which applies the function to the current fighter inside the current gang. Status
 * and removal work on the whole gang instead, so they call the store directly. Most parts are
 * memoised, which only helps while `edit` keeps its identity.
 */
import { useLocalSearchParams } from 'expo-router'
import { memo, useCallback } from 'react'
import { View } from 'react-native'
import { withChangedFields } from '@/basics/repaired'
import { tr } from '@/i18n/tr'
import { UnreadableListsNotice } from '@/lists/UnreadableListsNotice'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { AutoSaveField } from '@/ui/AutoSaveField'
import { type ConfirmButton, confirm } from '@/ui/confirm'
import { Labelled } from '@/ui/Labelled'
import { NotFound } from '@/ui/NotFound'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader, useGoBack } from '@/ui/ScreenHeader'
import { FIGHTER_STATES } from '../../data/fighters'
import {
  changeFighter,
  fighterName,
  NAME_MAX,
  nameBeginsWith,
  pricePaidFor,
  removeFighter,
  setFighterState,
  undoRecruit,
} from '../../lists/gang'
import { gangs, useGang, useNecromunda } from '../../lists/gangs'
import type { NecroFighter, NecroGang } from '../../lists/records'
import { ChoicePills, CreditsRow, RolePills } from '../FighterParts'
import { ExperiencePanel } from './ExperiencePanel'
import type { EditFighter } from './editFighter'
import { InjuriesPanel } from './InjuriesPanel'
import { ProfilePanel } from './ProfilePanel'
import { SkillsPanel } from './SkillsPanel'
import { WargearPanel } from './WargearPanel'
import { WeaponsPanel } from './WeaponsPanel'

/** One fighter of a gang: its profile, skills, weapons, experience and injuries. */
export function FighterScreen() {
  // The fighter's id from the route is also the `key` of `Fighter` below. Another fighter
  // therefore gets newly mounted panels, without the open sheets or half-typed text of the one
  // before.
  const params = useLocalSearchParams<{ gang: string; fighter: string }>()
  // Gives the header its two texts, or undefined when the gang or the fighter isn't in the store,
  // and the page then shows `NotFound`.
  const shown = useNecromunda(({ items }) => {
    const gang = items.find(({ id }) => id === params.gang)
    const fighter = gang?.fighters.find(({ id }) => id === params.fighter)
    return gang && fighter && { title: fighterName(fighter), overline: gang.name }
  })
  // `loaded` tells a fighter that doesn't exist from one whose gang hasn't been read yet, so that
  // the page doesn't call it missing too early.
  const { loaded, trouble } = useNecromunda((state) => ({ loaded: state.loaded, trouble: state.trouble }))
  // Depends on the gang's id alone, so edits to the gang don't start the watch again.
  usePageEffect(() => gangs.watch(params.gang), [params.gang])
  if (!shown) {
    return (
      <NotFound
        title={tr('Fighter')}
        text={loaded ? tr('This fighter is not on this device.') : tr('Loading…')}
      />
    )
  }
  return (
    <Screen>
      <ScreenHeader {...shown} />
      <UnreadableListsNotice trouble={trouble} />
      <Fighter key={params.fighter} gangId={params.gang} id={params.fighter} />
    </Screen>
  )
}

/** Subscribes to the fighter itself, so that a change doesn't re-render the page around it. */
function Fighter({ gangId, id }: { gangId: string; id: string }) {
  const fighter = useGang(gangId)?.fighters.find((each) => each.id === id)
  // Must stay the same function between renders. The memoised panels compare it, and a new one
  // each time would re-render them all on every change. It changes only with the gang or the
  // fighter.
  const edit = useCallback<EditFighter>(
    (next) => gangs.edit(gangId, (gang) => changeFighter(gang, id, next)),
    [gangId, id],
  )
  // The fighter can disappear while this component is still mounted, for example just after its
  // removal, so nothing is drawn then.
  if (!fighter) return null
  const { name, type, cost, role, state, profile, weapons, wargear, skills, injuries, notes } = fighter
  return (
    <>
      <Identity
        gangId={gangId}
        id={id}
        name={name}
        type={type}
        cost={cost}
        role={role}
        state={state}
        edit={edit}
      />
      <ProfilePanel profile={profile} edit={edit} />
      <WeaponsPanel fighterId={id} weapons={weapons} edit={edit} />
      <WargearPanel wargear={wargear} edit={edit} />
      <SkillsPanel skills={skills} edit={edit} />
      <ExperiencePanel fighter={fighter} edit={edit} />
      <InjuriesPanel injuries={injuries} edit={edit} />
      <Notes notes={notes} edit={edit} />
      <Remove gangId={gangId} id={id} name={fighterName(fighter)} />
    </>
  )
}

/**
 * Props of a part that shows some of the fighter's fields. Naming just those fields lets `memo`
 * skip the part when others change.
 */
type PartProps<Part extends keyof NecroFighter> = Pick<NecroFighter, Part> & { edit: EditFighter }

/** The fighter's name, type and role. */
const Identity = ({
  gangId,
  id,
  name,
  type,
  cost,
  role,
  state,
  edit,
}: PartProps<'id' | 'name' | 'type' | 'cost' | 'role' | 'state'> & { gangId: string }) => (
  <Panel accent>
    <View style={rowStyles.roomy}>
      <Names name={name} type={type} edit={edit} />
      <Worth cost={cost} edit={edit} />
      <Role role={role} edit={edit} />
      <State gangId={gangId} id={id} state={state} />
    </View>
  </Panel>
)

/**
 * Both texts are saved through a function of the current fighter, so saving one field doesn't undo
 * a change made elsewhere in the meantime. With the type "Ganger", the name "Ganger 2" is selected
 * on focus, but "Ganger Ada" isn't, as it doesn't end in a number.
 */
const Names = memo(function Names({ name, type, edit }: PartProps<'name' | 'type'>) {
  useThemeRepaint()
  return (
    <>
      <Labelled tone="muted" label={tr('Name')}>
        <AutoSaveField
          label={tr('Name')}
          placeholder={tr('The fighter’s name')}
          longest={NAME_MAX}
          stored={name}
          // Select an automatic name such as "Ganger 2", so that typing replaces it.
          selectTextOnFocus={nameBeginsWith(name, type) && / \d+$/.test(name)}
          onSave={(text) => edit((now) => ({ ...now, name: text }))}
        />
      </Labelled>
      <Labelled tone="muted" label={tr('Fighter Type')}>
        <AutoSaveField
          label={tr('Fighter Type')}
          placeholder={tr('As your gang list names it')}
          longest={NAME_MAX}
          stored={type}
          onSave={(text) => edit((now) => ({ ...now, type: text }))}
        />
      </Labelled>
    </>
  )
})

/**
 * `CreditsRow` reports a change as a function of the old value. Applying it to `now.cost`, not to
 * the rendered cost, makes quick steps add up.
 */
const Worth = memo(function Worth({ cost, edit }: PartProps<'cost'>) {
  useThemeRepaint()
  return (
    <Labelled tone="muted" label={tr('Value')}>
      <CreditsRow
        label={tr('Value')}
        value={cost}
        onChange={(next) => edit((now) => withChangedFields(now, { cost: next(now.cost) }))}
      />
    </Labelled>
  )
})

const Role = memo(function Role({ role, edit }: PartProps<'role'>) {
  useThemeRepaint()
  return (
    <Labelled tone="muted" label={tr('Role')}>
      <RolePills role={role} onChange={(next) => edit((now) => withChangedFields(now, { role: next }))} />
    </Labelled>
  )
})

/**
 * Has no `edit` prop, because `setFighterState` changes the gang and not just the fighter. It also
 * needs the time of the change, which is taken at the tap.
 */
const State = memo(function State({
  gangId,
  id,
  state,
}: Pick<NecroFighter, 'id' | 'state'> & { gangId: string }) {
  useThemeRepaint()
  return (
    <Labelled tone="muted" label={tr('Status')}>
      <ChoicePills
        choices={FIGHTER_STATES}
        chosen={state}
        onChange={(next) =>
          gangs.edit(gangId, (gang) => setFighterState(gang, id, next, new Date().toISOString()))
        }
      />
    </Labelled>
  )
})

/**
 * Cleared notes are removed as a field, not stored as empty text. The old `notes` is taken out of
 * the fighter first and put back only when there is new text.
 */
const Notes = memo(function Notes({ notes, edit }: PartProps<'notes'>) {
  useThemeRepaint()
  return (
    <Panel title={tr('Fighter Notes')}>
      <AutoSaveField
        multiline
        label={tr('Fighter Notes')}
        placeholder={tr('Its story, its grudges')}
        stored={notes}
        onSave={(text) => edit(({ notes: _, ...now }) => (text ? { ...now, notes: text } : now))}
      />
    </Panel>
  )
})

/**
 * Asks before removing the fighter, and offers a refund as a second way to remove it.
 */
const Remove = memo(function Remove({ gangId, id, name }: { gangId: string; id: string; name: string }) {
  useThemeRepaint()
  const goBack = useGoBack()
  // Builds the press handler for either kind of removal. It goes back before it edits the gang: in
  // the other order, this page could show its "not on this device" text while it is still open.
  const leave = (change: (gang: NecroGang, id: string) => NecroGang) => () => {
    goBack()
    gangs.edit(gangId, (gang) => change(gang, id))
  }
  const ask = () => {
    // Read at the press, not during render, so the refund matches the gang as it is now. If the
    // gang isn't found the credits are 0.
    const gang = gangs.get(gangId)
    const credits = gang ? pricePaidFor(gang, id) : 0
    // Uses `undoRecruit` where the plain button uses `removeFighter`. It is added only for a price
    // above 0, so a fighter that cost nothing gets just Cancel and Remove.
    const refunded: ConfirmButton = {
      text: tr('Remove, {credits} Credits Back', { credits }),
      style: 'destructive',
      onPress: leave(undoRecruit),
    }
    confirm({
      eyebrow: tr('NECROMUNDA'),
      title: tr('Remove {name}?', { name }),
      message: tr(
        'The fighter leaves the gang. Mark it Dead or Retired instead to keep it in the gang’s record.',
      ),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Remove'), style: 'destructive', onPress: leave(removeFighter) },
        ...(credits > 0 ? [refunded] : []),
      ],
    })
  }
  return (
    <AccentButton
      fullWidth
      variant="outline"
      accentColor={Palette.danger}
      title={tr('Remove Fighter')}
      onPress={ask}
    />
  )
})
