import type { NamedRecord } from '../../records/common'
import { DateUtil } from '../../util/dates/dateUtil'
import { type ConceptDisplays, ObservationMapper } from '../obs/observationMapper'
import { ObservationFilter } from '../observationFilter'
import { Specimen, type SpecimenRecord } from './specimen'

const WITH_ZONE = 'YYYY-MM-DDTHH:mm:ss.SSSZ'

export class SpecimenMapper {
  /** The specimen with what a display shows of it. */
  mapObservationToSpecimen(
    observation: SpecimenRecord,
    allSamples?: readonly NamedRecord[],
    conceptsConfig?: ConceptDisplays,
    dontSortByObsDateTime?: boolean,
  ) {
    const specimen = new Specimen(observation, allSamples)
    const results = new ObservationMapper().map(specimen.report.results, conceptsConfig, dontSortByObsDateTime)
    return Object.assign(specimen, {
      specimenId: specimen.identifier,
      specimenSource: (specimen.type?.shortName as string | undefined) || specimen.type?.name,
      specimenCollectionDate: specimen.dateCollected,
      sampleResult: results[0] ?? results,
    })
  }

  mapSpecimenToObservation(specimen: Specimen): SpecimenRecord {
    const { dateCollected, existingObs, identifier, report, sample, type, typeFreeText, uuid, voided } = specimen
    const filter = new ObservationFilter()
    return {
      dateCollected: DateUtil.getDateTimeInSpecifiedFormat(dateCollected || DateUtil.now(), WITH_ZONE),
      existingObs,
      identifier,
      sample: { additionalAttributes: filter.filter(sample.additionalAttributes)[0] },
      report: { results: filter.filter(report.results)[0] },
      type,
      voided,
      typeFreeText,
      uuid,
    }
  }
}
