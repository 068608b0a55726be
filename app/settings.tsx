export { SettingsScreen as default } from '@/w40k/screens/settings/SettingsScreen'
