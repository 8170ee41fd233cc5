import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { DateUtil } from '../../util/dates/dateUtil'
import { ControlFrame } from '../frame/ControlFrame'
import { Admitted, PatientPhoto } from './marks'
import './patient.css'
import { PatientProfileController, type Profile } from './patientProfileController'

const Fact = ({ label, children }: { label: string; children: ReactNode }) => (
  <tr>
    <th scope="row">{useTranslate()(label)}</th>
    <td>
      <bdi>{children}</bdi>
    </td>
  </tr>
)

function Relationships({ relationships }: Profile) {
  const translate = useTranslate()
  if (relationships.length === 0) return null
  return (
    <tbody>
      <tr>
        <th scope="rowgroup" colSpan={2}>
          {translate('RELATIONSHIPS_KEY')}
        </th>
      </tr>
      {relationships.map(({ uuid, label, name, address }) => (
        <Fact key={uuid} label={label}>
          {address ? (
            <a href={address} target="_blank" rel="noopener" title={translate('GO_TO_CLINICAL_DASHBOARD_KEY')}>
              {name}
            </a>
          ) : (
            name
          )}
        </Fact>
      ))}
    </tbody>
  )
}

function Particulars({ profile, isAdmitted }: { profile: Profile; isAdmitted: boolean }) {
  const translate = useTranslate()
  const { name, identifier, image, birthdate, birthtime, birthdateEstimated } = profile.patient
  const estimated = birthdateEstimated ? ` ${translate('ESTIMATED_KEY')}` : ''
  return (
    <>
      <div className="patient-profile">
        <PatientPhoto src={image} />
        <p className="grow">
          <strong>
            <bdi>{name.trim()}</bdi>
          </strong>
          {identifier && ` (${identifier})`} - {profile.genderAndAge}
          {estimated}
          <br />
          <span className="soft">{profile.addressLine}</span>
        </p>
        {isAdmitted && <Admitted />}
      </div>
      <table className="patient-facts">
        <tbody>
          {profile.showsDateOfBirth && (
            <Fact label="DATE_OF_BIRTH_KEY">{`${DateUtil.formatDateWithoutTime(birthdate)}${estimated}`}</Fact>
          )}
          {birthtime && <Fact label="TIME_OF_BIRTH_KEY">{DateUtil.formatTime(birthtime, 'hh:mm a')}</Fact>}
          {profile.attributes.map(({ label, text }) => (
            <Fact key={label} label={label}>
              {text}
            </Fact>
          ))}
        </tbody>
        <Relationships {...profile} />
      </table>
    </>
  )
}

export const PatientProfile = widget(
  PatientProfileController,
  observer(({ controller }: { controller: PatientProfileController }) => {
    const { profile, hasBeenAdmitted } = controller
    return (
      <ControlFrame load={profile}>
        {shown => <Particulars profile={shown} isAdmitted={hasBeenAdmitted} />}
      </ControlFrame>
    )
  }),
)
