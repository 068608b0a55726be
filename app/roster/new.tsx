export { NewRosterScreen as default } from '@/w40k/screens/lists/NewListScreen'
