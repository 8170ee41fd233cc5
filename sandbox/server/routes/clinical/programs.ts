/*
 * Serves the program catalogue and patients' enrolments in programs. The two catalogue lists are
 * fixed data, while enrolments are read and changed through the hospital's enrolment store, which
 * also receives the signed-in user when one is made or updated.
 */
import type { Hospital } from '../../hospital/hospital'
import { programAttributeTypes, programs } from '../../hospital/programs/catalogue'
import type { EnrolmentUpdate, NewEnrolment } from '../../hospital/programs/enrolments'
import { listed, Refusal, type Routes } from '../../http/answers'
import { V1 } from '../../http/paths'

export const programRoutes = ({ enrolments, patients }: Hospital): Routes => ({
  [`GET ${V1}/program`]: request => listed(request, programs),
  [`GET ${V1}/programattributetype`]: request => listed(request, programAttributeTypes),
  // Without patientProgramUuid the filter lets every enrolment of the patient through.
  [`GET ${V1}/zanvikprogramenrollment`]: request => {
    const { patient = '', patientProgramUuid } = request.req.query()
    return listed(
      request,
      enrolments.of(patient).filter(({ uuid }) => !patientProgramUuid || uuid === patientProgramUuid),
    )
  },
  // The patient is looked up first, so an unknown one is refused with 400 before anything is
  // enrolled.
  [`POST ${V1}/zanvikprogramenrollment`]: async request => {
    const sent = await request.req.json<NewEnrolment>()
    if (!patients.find(sent.patient)) throw new Refusal(400, `There is no patient ${sent.patient}`)
    return request.json(enrolments.enrol(sent, request.get('user')), 201)
  },
  [`POST ${V1}/zanvikprogramenrollment/:uuid`]: async request =>
    enrolments.update(request.req.param('uuid') ?? '', await request.req.json<EnrolmentUpdate>(), request.get('user')),
  // The empty 204 is sent only if removeState gives a truthy result; otherwise that result itself
  // is returned.
  [`DELETE ${V1}/programenrollment/:uuid/state/:state`]: request =>
    enrolments.removeState(request.req.param('uuid') ?? '', request.req.param('state') ?? '') &&
    request.body(null, 204),
})
