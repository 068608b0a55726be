export { RostersScreen as default } from '@/screens/lists/RostersScreen'
