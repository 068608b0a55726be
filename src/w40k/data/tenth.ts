import { tr } from '@/i18n/tr'

export interface TenthData {
  ready: boolean
  loading: boolean
  /** The text to show after a failed load. */
  error: string | null
  /** Missing where a second try can't help. */
  retry?: () => void
}

/** The 10th-edition datasheets come as a download, which is not offered yet. */
export function useTenthData(): TenthData {
  return {
    ready: false,
    loading: false,
    error: tr('This page isn’t part of the app yet.'),
  }
}
