import { element, NEW_ID, type XmlElement } from './xml'

// The elements that a roster file repeats.

export const costs = (points: number): XmlElement =>
  element('costs', {}, [element('cost', { name: 'pts', typeId: 'points', value: `${points}.0` })])

export const selection = (
  type: 'unit' | 'model' | 'upgrade',
  name: string,
  number = 1,
  content?: readonly XmlElement[],
): XmlElement => element('selection', { id: NEW_ID, name, number, type }, content)

export const upgrade = (name: string, number = 1, content?: readonly XmlElement[]): XmlElement =>
  selection('upgrade', name, number, content)

type Characteristics = readonly (readonly [name: string, value: string | undefined])[]

export const profile = (name: string, typeName: string, characteristics: Characteristics): XmlElement =>
  element('profile', { id: NEW_ID, name, hidden: 'false', typeName }, [
    element(
      'characteristics',
      {},
      characteristics.map(([label, value]) => element('characteristic', { name: label }, value ?? '')),
    ),
  ])

export const abilityProfile = (name: string, text: string): XmlElement =>
  profile(name, 'Abilities', [['Description', text]])
