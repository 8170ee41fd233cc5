import { observer } from 'mobx-react-lite'
import { widget } from '../../page/screen'
import { Icon } from '../../ui/Icon'
import { PatientPhoto } from './marks'
import './patient.css'
import { PatientContextController } from './patientContextController'

/** The patient at the head of a screen or of a print. */
export const PatientContext = widget(
  PatientContextController,
  observer(({ controller }: { controller: PatientContextController }) => {
    const { patient, link } = controller.inputs
    const { name, identifier, facts } = controller
    const who = (
      <>
        <bdi>{name}</bdi>
        {identifier && ` (${identifier})`}
      </>
    )
    return (
      <div className="patient-context">
        <PatientPhoto src={controller.showsNameAndImage ? patient.image : null} />
        <div className="who">
          <h1>
            {link ? (
              <button
                className="plain"
                type="button"
                title={link.title}
                accessKey={link.accessKey}
                onClick={() => void link.go()}
              >
                <Icon name="fa-arrow-left" />
                {who}
              </button>
            ) : (
              who
            )}
          </h1>
          <span>{facts.join(' · ')}</span>
        </div>
      </div>
    )
  }),
)
