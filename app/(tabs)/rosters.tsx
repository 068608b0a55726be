export { RostersScreen as default } from '@/w40k/screens/lists/RostersScreen'
