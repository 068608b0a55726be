import Constants from 'expo-constants'
import { openFirstWorkingLink } from '@/platform/openLink'

/** The app's page on the web site of the store; empty if the app is in no store. */
export const STORE_URL: string = process.env.EXPO_PUBLIC_STORE_URL ?? ''

const packageName = Constants.expoConfig?.android?.package

/** Opens the app's page in the store app, else on the store's web site. */
export const openStore = (): Promise<void> =>
  openFirstWorkingLink([packageName && `market://details?id=${packageName}`, STORE_URL])
