import { useLocalSearchParams } from 'expo-router'
import { useCallback, useEffect } from 'react'
import { View } from 'react-native'
import { having } from '@/basics/repaired'
import { tr } from '@/i18n/tr'
import { StoreTrouble } from '@/lists/StoreTrouble'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { Labelled } from '@/ui/Labelled'
import { NotFound } from '@/ui/NotFound'
import { Panel } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { SavedField } from '@/ui/SavedField'
import { Screen } from '@/ui/Screen'
import { ScreenHeader, useGoBack } from '@/ui/ScreenHeader'
import { FIGHTER_STATES } from '../../data/fighters'
import { changeFighter, fighterName, NAME_MAX, removeFighter } from '../../lists/gang'
import { gangs, useGang, useNecromunda } from '../../lists/gangs'
import type { NecroFighter } from '../../lists/records'
import { CreditsRow, RolePills } from '../FighterParts'
import { ExperiencePanel } from './ExperiencePanel'
import type { EditFighter } from './editFighter'
import { InjuriesPanel } from './InjuriesPanel'
import { ProfilePanel } from './ProfilePanel'
import { SkillsPanel } from './SkillsPanel'
import { WargearPanel } from './WargearPanel'
import { WeaponsPanel } from './WeaponsPanel'

/** One fighter of a gang, with all that it is, carries and has lived through. */
export function FighterScreen() {
  const params = useLocalSearchParams<{ gang: string; fighter: string }>()
  const gang = useGang(params.gang)
  const fighter = gang?.fighters.find(({ id }) => id === params.fighter)
  const loaded = useNecromunda((state) => state.loaded)
  useEffect(() => gangs.watch(params.gang), [params.gang])
  if (!gang || !fighter) {
    return (
      <NotFound
        title={tr('Fighter')}
        text={loaded ? tr('This fighter is not on this device.') : tr('Loading…')}
      />
    )
  }
  return <Fighter key={fighter.id} gangId={gang.id} gangName={gang.name} fighter={fighter} />
}

interface FighterProps {
  gangId: string
  gangName: string
  fighter: NecroFighter
}

function Fighter({ gangId, gangName, fighter }: FighterProps) {
  const { id, profile, weapons, wargear, skills, injuries, notes } = fighter
  const trouble = useNecromunda((state) => state.trouble)
  const edit = useCallback<EditFighter>(
    (next) => gangs.edit(gangId, (gang) => changeFighter(gang, id, next)),
    [gangId, id],
  )
  return (
    <Screen>
      <ScreenHeader title={fighterName(fighter)} overline={gangName} />
      <StoreTrouble trouble={trouble} />
      <Identity fighter={fighter} edit={edit} />
      <ProfilePanel profile={profile} edit={edit} />
      <WeaponsPanel weapons={weapons} edit={edit} />
      <WargearPanel wargear={wargear} edit={edit} />
      <SkillsPanel skills={skills} edit={edit} />
      <ExperiencePanel fighter={fighter} edit={edit} />
      <InjuriesPanel injuries={injuries} edit={edit} />
      <Panel title={tr('Fighter Notes')}>
        <SavedField
          multiline
          label={tr('Fighter Notes')}
          placeholder={tr('Its story, its grudges')}
          stored={notes}
          onSave={(text) => edit(({ notes: _, ...now }) => (text ? { ...now, notes: text } : now))}
        />
      </Panel>
      <Remove gangId={gangId} fighter={fighter} />
    </Screen>
  )
}

/** Who the fighter is. */
function Identity({ fighter, edit }: { fighter: NecroFighter; edit: EditFighter }) {
  const { name, type, cost, role, state } = fighter
  return (
    <Panel accent>
      <View style={rowStyles.roomy}>
        <Labelled tone="muted" label={tr('Name')}>
          <SavedField
            label={tr('Name')}
            placeholder={tr('The fighter’s name')}
            longest={NAME_MAX}
            stored={name}
            onSave={(text) => edit((now) => ({ ...now, name: text }))}
          />
        </Labelled>
        <Labelled tone="muted" label={tr('Fighter Type')}>
          <SavedField
            label={tr('Fighter Type')}
            placeholder={tr('As your gang list names it')}
            longest={NAME_MAX}
            stored={type}
            onSave={(text) => edit((now) => ({ ...now, type: text }))}
          />
        </Labelled>
        <Labelled tone="muted" label={tr('Value')}>
          <CreditsRow
            label={tr('Value')}
            value={cost}
            onChange={(next) => edit((now) => having(now, { cost: next(now.cost) }))}
          />
        </Labelled>
        <Labelled tone="muted" label={tr('Role')}>
          <RolePills role={role} onChange={(next) => edit((now) => having(now, { role: next }))} />
        </Labelled>
        <Labelled tone="muted" label={tr('Status')}>
          <View style={rowStyles.pills}>
            {FIGHTER_STATES.map((row) => (
              <Pill
                key={row.id}
                label={tr(row.name)}
                on={row.id === state}
                onPress={() => edit((now) => having(now, { state: row.id }))}
              />
            ))}
          </View>
        </Labelled>
      </View>
    </Panel>
  )
}

function Remove({ gangId, fighter }: { gangId: string; fighter: NecroFighter }) {
  const goBack = useGoBack()
  const ask = () =>
    confirm({
      eyebrow: tr('NECROMUNDA'),
      title: tr('Remove {name}?', { name: fighterName(fighter) }),
      message: tr(
        'The fighter leaves the gang. Mark it Dead or Retired instead to keep it in the gang’s record.',
      ),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        {
          text: tr('Remove'),
          style: 'destructive',
          onPress() {
            goBack()
            gangs.edit(gangId, (gang) => removeFighter(gang, fighter.id))
          },
        },
      ],
    })
  return (
    <AccentButton
      fullWidth
      variant="outline"
      accentColor={Palette.danger}
      title={tr('Remove Fighter')}
      onPress={ask}
    />
  )
}
