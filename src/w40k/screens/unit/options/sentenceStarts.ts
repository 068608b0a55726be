import { tr, trn } from '@/i18n/tr'

/** Subject of a sentence about wargear: "1 model", "Any model", "Up to 3 models", or none, as in "Swap Boltgun for". */
export type SentenceSubject = { kind: 'one' | 'any' | 'none' } | { kind: 'upTo'; n: number }

export const upTo = (n: number): SentenceSubject => (n === 1 ? { kind: 'one' } : { kind: 'upTo', n })

/** Beginning of a sentence about a swap: "Any model can swap Boltgun for", or "… for one of" before several choices. */
export function swapLead(subject: SentenceSubject, items: string, several: boolean): string {
  switch (subject.kind) {
    case 'one':
      return several
        ? tr('1 model can swap {items} for one of', { items })
        : tr('1 model can swap {items} for', { items })
    case 'upTo':
      return several
        ? trn(
            subject.n,
            'Up to {n} model can swap {items} for one of',
            'Up to {n} models can swap {items} for one of',
            { items },
          )
        : trn(subject.n, 'Up to {n} model can swap {items} for', 'Up to {n} models can swap {items} for', {
            items,
          })
    case 'any':
      return several
        ? tr('Any model can swap {items} for one of', { items })
        : tr('Any model can swap {items} for', { items })
    case 'none':
      return several ? tr('Swap {items} for one of', { items }) : tr('Swap {items} for', { items })
  }
}

export function addLead(subject: SentenceSubject, several: boolean): string {
  switch (subject.kind) {
    case 'one':
      return several ? tr('1 model can add one of') : tr('1 model can add')
    case 'upTo':
      return several
        ? trn(subject.n, 'Up to {n} model can add one of', 'Up to {n} models can add one of')
        : trn(subject.n, 'Up to {n} model can add', 'Up to {n} models can add')
    case 'any':
      return several ? tr('Any model can add one of') : tr('Any model can add')
    case 'none':
      return several ? tr('Can add one of') : tr('Can add')
  }
}

/** Like `addLead`, but with "carry" instead of "add", since the model starts with one of the choices. */
export function startOfCarrySentence(subject: SentenceSubject, several: boolean): string {
  switch (subject.kind) {
    case 'one':
      return several ? tr('1 model can carry one of') : tr('1 model can carry')
    case 'upTo':
      return several
        ? trn(subject.n, 'Up to {n} model can carry one of', 'Up to {n} models can carry one of')
        : trn(subject.n, 'Up to {n} model can carry', 'Up to {n} models can carry')
    case 'any':
      return several ? tr('Any model can carry one of') : tr('Any model can carry')
    case 'none':
      return several ? tr('Can carry one of') : tr('Can carry')
  }
}

/** Beginning of a sentence such as "Any model can swap Boltgun for Chainsword and one of …". */
export function swapAndLead(subject: SentenceSubject, removed: string, gained: string): string {
  const values = { removed, gained }
  switch (subject.kind) {
    case 'one':
      return tr('1 model can swap {removed} for {gained} and one of', values)
    case 'upTo':
      return trn(
        subject.n,
        'Up to {n} model can swap {removed} for {gained} and one of',
        'Up to {n} models can swap {removed} for {gained} and one of',
        values,
      )
    default:
      return tr('Any model can swap {removed} for {gained} and one of', values)
  }
}

export function addAndLead(subject: SentenceSubject, gained: string): string {
  switch (subject.kind) {
    case 'one':
      return tr('1 model can add {gained} and one of', { gained })
    case 'upTo':
      return trn(
        subject.n,
        'Up to {n} model can add {gained} and one of',
        'Up to {n} models can add {gained} and one of',
        { gained },
      )
    default:
      return tr('Any model can add {gained} and one of', { gained })
  }
}
