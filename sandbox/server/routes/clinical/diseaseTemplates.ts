/*
 * Gathers what was recorded on the forms of a disease template. The request names templates and
 * perhaps a span of time; each template is resolved to its member forms, and each form to the
 * visits in which it was filled in. Both routes run through the same function: one takes several
 * templates and cuts each form to a single visit, the other answers the first template with every
 * visit found.
 */
import type { EncounterTransaction } from '../../../../app/common/records/encounter'
import { momentOf } from '../../hospital/dates'
import { findConcept } from '../../hospital/dictionary'
import type { Hospital } from '../../hospital/hospital'
import { conceptInEncounter } from '../../hospital/records/observationRecord'
import { observationsOf } from '../../hospital/records/recordSearch'
import type { Request, Routes } from '../../http/answers'
import { core } from '../../http/paths'

interface Question {
  readonly patientUuid: string
  readonly diseaseTemplateConfigList: readonly { readonly templateName: string }[]
  readonly startDate?: string | null
  readonly endDate?: string | null
}

function isWithin({ encounterDateTime }: EncounterTransaction, { startDate, endDate }: Question): boolean {
  const at = Number(momentOf(encounterDateTime))
  // A missing limit falls back to the encounter's own moment, so that side of the comparison holds
  // for any encounter. Both limits are inclusive.
  return at >= Number(momentOf(startDate) ?? at) && at <= Number(momentOf(endDate) ?? at)
}

/**
 * A disease template is a set of forms. It is answered with what each of them holds, visit by visit, the latest first.
 */
export const diseaseTemplateRoutes = ({ encounters, visits }: Hospital): Routes => {
  function filledIn(form: { readonly uuid: string; readonly name: { readonly name: string } }, question: Question) {
    // The span applies to encounters and not to visits. A visit that began before startDate still
    // counts with what was written in it later.
    const inTime = encounters.of(question.patientUuid).filter(encounter => isWithin(encounter, question))
    return visits.of(question.patientUuid).flatMap(({ uuid, startDatetime }) => {
      const ofVisit = inTime.filter(({ visitUuid }) => visitUuid === uuid)
      const zanvikObservations = observationsOf(ofVisit, [form.name.name])
      return zanvikObservations.length
        ? [{ concept: conceptInEncounter(form.uuid), visitStartDate: startDatetime, zanvikObservations }]
        : []
    })
  }

  async function templates(request: Request, visitsOfEachForm?: number) {
    const question = await request.req.json<Question>()
    return question.diseaseTemplateConfigList.map(({ templateName }) => {
      const template = findConcept(templateName)
      // Visits without entries for the form have already dropped out, so a limit of 1 gives the
      // first visit that holds something. With no limit, slice keeps them all.
      const observationTemplates = (template?.setMembers ?? []).flatMap(form =>
        filledIn(form, question).slice(0, visitsOfEachForm),
      )
      // A template that the dictionary does not know still gets its place in the answer, with the
      // name that was asked for and no observations.
      return {
        concept: (template && conceptInEncounter(template.uuid)) ?? { name: templateName },
        observationTemplates,
      }
    })
  }

  return {
    [`POST ${core}/diseaseTemplates`]: request => templates(request, 1),
    [`POST ${core}/diseaseTemplate`]: async request => (await templates(request))[0],
  }
}
