/*
 * Shows the Crusade card of a unit in a list, or nothing without one.
 */
import { CrusadeCardPanel } from '../crusade/CrusadeCardPanel'
import type { SectionProps } from './sheet'

export const CrusadeSection = ({ sheet: { list, listUnit }, hold }: SectionProps) =>
  list && listUnit ? <CrusadeCardPanel roster={list} unit={listUnit} hold={hold} /> : null
