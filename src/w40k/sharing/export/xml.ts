import { escapedForMarkup, withoutInvalidXmlCharacters } from '@/basics/markup'

/** Placeholder for an id. The ids are assigned when the document is written, so that they count up through the text. */
export const XML_ID_PLACEHOLDER = Symbol('id')

type Value = string | number | typeof XML_ID_PLACEHOLDER | undefined

export interface XmlElement {
  tag: string
  attributes: Readonly<Record<string, Value>>
  /** Text or child elements. An element without either is self-closing. */
  content?: string | readonly XmlElement[]
}

export const xmlElement = (
  tag: string,
  attributes: XmlElement['attributes'] = {},
  content?: XmlElement['content'],
): XmlElement => ({ tag, attributes, content })

/** Writes one line for each element, with each level indented by two more spaces. */
export function xmlDocument(root: XmlElement): string {
  let ids = 0
  const written = (value: Value): string => {
    if (value === XML_ID_PLACEHOLDER) return `qv-${(++ids).toString(16).padStart(8, '0')}`
    return escapedForMarkup(withoutInvalidXmlCharacters(String(value ?? '')))
  }
  const lines = ['<?xml version="1.0" encoding="UTF-8" standalone="yes"?>']
  const write = ({ tag, attributes, content }: XmlElement, indent: string): void => {
    const head = [tag, ...Object.entries(attributes).map(([name, value]) => `${name}="${written(value)}"`)]
    const open = `${indent}<${head.join(' ')}`
    if (content === undefined) lines.push(`${open}/>`)
    else if (typeof content === 'string')
      lines.push(`${open}>${escapedForMarkup(withoutInvalidXmlCharacters(content))}</${tag}>`)
    else {
      lines.push(`${open}>`)
      for (const child of content) write(child, `${indent}  `)
      lines.push(`${indent}</${tag}>`)
    }
  }
  write(root, '')
  return lines.join('\n')
}
