export { CommandScreen as default } from '@/screens/home/CommandScreen'
