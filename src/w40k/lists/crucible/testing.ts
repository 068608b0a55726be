/*
 * Builds a `CrucibleNode` for tests with plain defaults, which the given fields override.
 */
import type { CrucibleNode } from '@/w40k/data/crucible'

export const node = (key: string, fields: Partial<CrucibleNode> = {}): CrucibleNode => ({
  key,
  name: key,
  kind: 'entry',
  children: [],
  constraints: [],
  modifiers: [],
  profiles: [],
  rules: [],
  keywords: [],
  ...fields,
})
