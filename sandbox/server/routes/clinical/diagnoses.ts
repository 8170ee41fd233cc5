/*
 * Offers names of diagnoses to choose from, lists those recorded for a patient or visit, and voids
 * one of them. Recorded diagnoses live inside encounters, so listing gathers them from there and
 * deleting rewrites the encounter that holds the entry. A deleted entry stays in its encounter,
 * marked as voided, and the listing passes over it.
 */
import type { DiagnosisRecord } from '../../../../app/common/records/encounter'
import { conceptUuid } from '../../hospital/dictionary'
import { diagnosisNames, diagnosisSynonyms } from '../../hospital/dictionary/consultation'
import type { Hospital } from '../../hospital/hospital'
import { encountersIn } from '../../hospital/records/recordSearch'
import type { Routes } from '../../http/answers'
import { core } from '../../http/paths'

export const diagnosisRoutes = (hospital: Hospital): Routes => ({
  'GET /openmrs/ws/rest/emrapi/concept': request => {
    const { term = '', limit = '20' } = request.req.query()
    const found = diagnosisNames.flatMap(conceptName => {
      const names = [conceptName, ...(diagnosisSynonyms[conceptName] ?? [])]
      // The diagnosis's own name is tried before its synonyms and the first match wins, so each
      // diagnosis appears once at most. The answer carries the matched word beside the proper
      // name.
      const matchedName = names.find(name => name.toLowerCase().includes(term.toLowerCase()))
      return matchedName ? { conceptName, conceptUuid: conceptUuid(conceptName), matchedName } : []
    })
    return found.slice(0, Number(limit))
  },
  [`GET ${core}/diagnosis/search`]: request => {
    const { patientUuid, visitUuid } = request.req.query()
    const encounters = encountersIn(hospital, { patientUuid, visitUuids: visitUuid ? [visitUuid] : [] })
    return encounters.flatMap(({ zanvikDiagnoses = [] }) =>
      zanvikDiagnoses.filter(({ revised, voided }) => !voided && !revised),
    )
  },
  [`GET ${core}/diagnosis/delete`]: request => {
    const uuid = request.req.query('obsUuid')
    const isMeant = ({ existingObs }: DiagnosisRecord) => existingObs === uuid
    // The first function picks the encounter and the second builds its new state, copying the
    // other diagnoses unchanged.
    const deleted = hospital.amend(
      ({ zanvikDiagnoses = [] }) => zanvikDiagnoses.some(isMeant),
      encounter => ({
        ...encounter,
        zanvikDiagnoses: encounter.zanvikDiagnoses?.map(entry => (isMeant(entry) ? { ...entry, voided: true } : entry)),
      }),
    )
    return deleted ? {} : undefined
  },
})
