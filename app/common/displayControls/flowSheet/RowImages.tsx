import { useState } from 'react'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import type { ObservationRecord } from '../../records/encounter'
import { StoredImage } from '../../uiHelper/display/StoredImage'
import { documentUrl } from '../../uiHelper/display/storedFiles'
import { recordNames } from '../../util/constants/constants'
import { isPdf } from '../../util/isPdf'
import { ControlDialog } from '../frame/ControlDialog'
import { usePrinting } from '../frame/printing'
import type { Uses } from '../frame/services'
import { Picture, Thumbnail } from '../observation/media'
import type { FlowSheetController, FlowSheetRow } from './flowSheetController'

export const isImage = (observation?: ObservationRecord) =>
  observation?.concept.conceptClass === recordNames.imageClassName

interface RowProps {
  row: FlowSheetRow
  controller: FlowSheetController
}

function ImageDisplay({ row, controller }: RowProps) {
  const { constants } = useServices<Uses<'constants'>>()
  const filled = Object.entries(row.columns).flatMap(([name, cell]) =>
    cell?.[0] ? [{ name, cell, first: cell[0] }] : [],
  )
  return (
    <section className="card control row-images">
      <ul className="particulars">
        {filled.map(
          ({ name, cell, first }) =>
            !isImage(first) && (
              <li key={name}>
                <span className="soft">{name}:</span> <strong>{controller.commafy(cell)}</strong>
              </li>
            ),
        )}
      </ul>
      {filled.flatMap(({ name, cell }) =>
        cell
          .filter(isImage)
          .map(observation =>
            isPdf(String(observation.value)) ? (
              <Picture key={String(observation.value)} observation={observation} />
            ) : (
              <StoredImage
                key={String(observation.value)}
                src={documentUrl(constants, String(observation.value))}
                alt={name}
              />
            ),
          ),
      )}
    </section>
  )
}

/** A thumbnail that opens the row's pictures below its other values. */
export function RowImages({ observation, ...ofRow }: RowProps & { observation: ObservationRecord }) {
  const translate = useTranslate()
  const [isOpen, setOpen] = useState(false)
  if (usePrinting()) return <Thumbnail observation={observation} />
  return (
    <>
      <button type="button" className="link" aria-haspopup="dialog" onClick={() => setOpen(true)}>
        <Thumbnail observation={observation} />
      </button>
      {isOpen && (
        <ControlDialog title={translate('IMAGE_KEY')} onClose={() => setOpen(false)}>
          <ImageDisplay {...ofRow} />
        </ControlDialog>
      )}
    </>
  )
}
