import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { Labelled } from '@/ui/Labelled'
import type { HH3OathSystem } from '../../data/records'
import { asksForLegions, oathChoiceOf, oathLabel, oathNamed } from '../../lists/muster'
import type { HH3SwornOaths } from '../../lists/records'
import { PickRow } from '../PickRow'
import { ChoicePanel } from './ChoicePanel'

export interface OathActions {
  /** `change` gets the current oaths, so that two quick taps both count. */
  swear: (change: (now: readonly string[]) => readonly string[]) => void
  nameLegion: (legion: string | undefined) => void
  choose: (oath: string, choice: string | undefined) => void
}

interface OathPanelProps extends OathActions {
  system: HH3OathSystem
  sworn: HH3SwornOaths
  /** How many oaths may be sworn. */
  max: number
  title: string
  note: string
}

/** Panel for the oaths of an army or an allied contingent, and for the choices that some oaths require. */
export function OathPanel(props: OathPanelProps) {
  const { system, sworn, max, title, note, swear, nameLegion, choose } = props
  const oaths = sworn.oaths ?? []
  const swornOaths = system.options.filter(({ name }) => oaths.includes(name))
  const armoury = swornOaths.find(({ needsLegion }) => needsLegion)
  // Also list oaths that the data no longer has, so that players can remove them: they count towards the limit.
  const lost = oaths.filter((name) => !oathNamed(system, name))
  const labelOf = (name: string) => {
    const oath = oathNamed(system, name)
    return oath ? oathLabel(oath) : name
  }

  const block = (name: string, beside: readonly string[] = oaths): string | undefined => {
    if (beside.includes(name)) return
    const excluding = beside.find((other) => oathNamed(system, other)?.excludes?.includes(name))
    if (excluding !== undefined) {
      return tr('Cannot be sworn beside {excludedBy}.', { excludedBy: labelOf(excluding) })
    }
    if (beside.length < max) return
    return asksForLegions(system)
      ? tr('{name}: at most {max}', { name: system.label, max })
      : trn(max, 'At most {n} Oath of Moment.', 'At most {n} Oaths of Moment.')
  }
  const toggle = (name: string) =>
    swear((now) => {
      if (now.includes(name)) return now.filter((other) => other !== name)
      return block(name, now) === undefined ? [...now, name] : now
    })

  return (
    <ChoicePanel title={title} note={note} count={system.options.length} chosen={oaths.map(labelOf)}>
      {system.options.map((oath) => {
        const blocked = block(oath.name)
        return (
          <PickRow
            key={oath.name}
            label={oathLabel(oath)}
            caption={blocked ?? tg(oath.effect)}
            chosen={oaths.includes(oath.name)}
            blocked={blocked !== undefined}
            onPress={() => toggle(oath.name)}
          />
        )
      })}
      {lost.map((name) => (
        <PickRow key={name} chosen label={name} onPress={() => toggle(name)} />
      ))}
      {swornOaths.map((oath) => {
        const { name, choices = [] } = oath
        if (!choices.length) return null
        const current = oathChoiceOf(sworn.oathChoices, name)
        const head = tr('{v}: {join}, the same across the detachment.', {
          v: oathLabel(oath),
          join: choices.join(tr(' or ')),
        })
        return (
          <Choices
            key={name}
            head={head}
            options={choices}
            current={current}
            onChoose={(to) => choose(name, to)}
          />
        )
      })}
      {armoury && (
        <Choices
          head={tr('{v}: whose armoury did the warband keep?', { v: oathLabel(armoury) })}
          options={armoury.legions ?? []}
          current={sworn.oathLegion}
          onChoose={nameLegion}
        />
      )}
    </ChoicePanel>
  )
}

interface ChoicesProps {
  head: string
  options: readonly string[]
  current: string | undefined
  onChoose: (option: string | undefined) => void
}

const Choices = ({ head, options, current, onChoose }: ChoicesProps) => (
  <Labelled label={head}>
    {options.map((option) => (
      <PickRow
        key={option}
        single
        label={option}
        chosen={option === current}
        onPress={() => onChoose(option === current ? undefined : option)}
      />
    ))}
  </Labelled>
)
