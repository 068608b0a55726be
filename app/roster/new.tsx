export { NewRosterScreen as default } from '@/screens/lists/NewListScreen'
