import { XML_ID_PLACEHOLDER, type XmlElement, xmlElement } from './xml'

// Builders for the elements that a roster file contains many times.

export const costs = (points: number): XmlElement =>
  xmlElement('costs', {}, [xmlElement('cost', { name: 'pts', typeId: 'points', value: `${points}.0` })])

export const selection = (
  type: 'unit' | 'model' | 'upgrade',
  name: string,
  number = 1,
  content?: readonly XmlElement[],
): XmlElement => xmlElement('selection', { id: XML_ID_PLACEHOLDER, name, number, type }, content)

export const upgrade = (name: string, number = 1, content?: readonly XmlElement[]): XmlElement =>
  selection('upgrade', name, number, content)

type Characteristics = readonly (readonly [name: string, value: string | undefined])[]

export const profile = (name: string, typeName: string, characteristics: Characteristics): XmlElement =>
  xmlElement('profile', { id: XML_ID_PLACEHOLDER, name, hidden: 'false', typeName }, [
    xmlElement(
      'characteristics',
      {},
      characteristics.map(([label, value]) => xmlElement('characteristic', { name: label }, value ?? '')),
    ),
  ])

export const abilityProfile = (name: string, text: string): XmlElement =>
  profile(name, 'Abilities', [['Description', text]])
