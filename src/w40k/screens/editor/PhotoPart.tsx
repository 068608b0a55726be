import { tg } from '@/i18n/content'
import { AddPhotoButton } from '@/photos/buttons'
import { copiesInList, listUnitPhotoKey } from '@/photos/listPhotos'
import type { UnitPartProps } from './unitPartProps'

/** Button with which the player adds their own picture of the unit. */
export const PhotoPart = ({ roster, unit }: UnitPartProps) => (
  <AddPhotoButton
    photoKey={listUnitPhotoKey(roster, unit)}
    title={tg(unit.name)}
    copies={copiesInList(roster, unit)}
  />
)
