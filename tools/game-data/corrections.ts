import type { Correction } from './merge'

/**
 * What the sources say wrongly or not at all, by datasheet: "gretchin" for every faction that has it,
 * "orks/gretchin" for one. A correction that changes nothing any more fails the build.
 */
export const CORRECTIONS: Record<string, Correction> = {}
