export { ImportRosterScreen as default } from '@/w40k/screens/import/ImportRosterScreen'
