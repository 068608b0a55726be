import type { FlowPart } from './flow'

/** What opens by itself, the most urgent first. */
export const PARTS: readonly FlowPart[] = []
