/*
 * Loads what one graph needs and turns it into settings and lines for the chart. A load first
 * checks the settings, then asks at once for the first y concept, the observations and, where the
 * axis or the curves need them, the patient and the reference file. The answers pass through
 * ObservationGraphReference and GraphModel, which share one ObservationGraphConfig made for this
 * load and complete it as they go. The title and the concept names for the frame are derived from
 * the same inputs, and the names also depend on how far the load has come.
 */
import { CustomRepresentationBuilder } from '../../conceptSet/concepts/customRepresentationBuilder'
import { type Titled, titleTranslate } from '../../i18n/titleTranslate'
import { failureStatus } from '../../page/http/http'
import { Load } from '../../page/load/load'
import { known } from '../../util/calls/notOnDevice'
import { AgeUtil } from '../../util/dates/ageUtil'
import { calendarDay } from '../../util/dates/calendarDay'
import { placeOf } from '../../util/settingPlaces'
import { chartSettings } from '../chart/chartSettings'
import type { ObservationGraphLine } from '../chart/observationGraphLine'
import type { Uses } from '../frame/services'
import { sameName } from '../observation/displayEntries'
import { CONCEPT_NOT_NUMERIC } from './conceptNotNumeric'
import { GraphModel } from './graphModel'
import { type GraphSettings, ObservationGraphConfig } from './observationGraphConfig'
import { ObservationGraphReference } from './observationGraphReference'

export interface GraphInputs {
  readonly params?: (Titled & { readonly config?: GraphSettings }) | null
  readonly patientUuid: string
  readonly visitUuid?: string
}

/**
 * The config here is the completed one: its y concepts include the names of the reference lines,
 * and its normal range is that of the concept.
 */
interface Graph {
  readonly config: ObservationGraphConfig
  readonly lines: readonly ObservationGraphLine[]
}

interface YConcept {
  readonly lowNormal?: number | null
  readonly hiNormal?: number | null
  readonly units?: string | null
  readonly datatype?: { readonly name?: string }
}

const FIELDS = ['uuid', 'name', 'names', 'hiNormal', 'lowNormal', 'units', 'datatype']

export class GraphController {
  /**
   * The second function tells when the graph is empty. Reference curves don't count, so a child
   * without a single placed weight gets the "no data" text and not a chart of bare curves.
   */
  readonly graph = new Load(
    () => this.fetch(),
    ({ lines }) => !lines.some(({ reference, values }) => !reference && values.length),
  )

  constructor(
    private readonly services: Uses<
      | '$zanvikTranslate'
      | 'appService'
      | 'configFaults'
      | 'conceptSetService'
      | 'observationsService'
      | 'patientService'
    >,
    readonly inputs: GraphInputs,
  ) {}

  /** An x value that is no concept's leaves every point without a place. */
  get concepts() {
    // A new config is made from the settings because the loaded one also lists the reference
    // lines, such as P50, which are no concepts to look up.
    const settings = this.inputs.params?.config
    const isDrawn = (name: string) =>
      this.graph.value?.lines.some(line => sameName(line.name, name) && line.values.length)
    // Until the graph is shown, all its concepts count as unanswered. After that a concept is
    // answered once a line of its name has points; one used just for the x axis has no such line
    // and stays in the list.
    const unanswered = () =>
      new ObservationGraphConfig(settings)
        .getAllConcepts()
        .filter(name => this.graph.state !== 'shown' || !isDrawn(name))
    return { settings, unanswered }
  }

  get title(): string {
    return titleTranslate(key => this.services.$zanvikTranslate.translate(key), this.inputs.params ?? '')
  }

  private async fetch(): Promise<Graph> {
    const { params } = this.inputs
    const config = new ObservationGraphConfig(params?.config)
    const fault = config.faultOf(this.title)
    // This comes before the requests because they are built from the axes: the first y concept is
    // looked up by name, and the x axis decides whether the patient is needed.
    if (fault) this.services.configFaults.refuse(fault, placeOf(params?.config ?? params) ?? 'the configuration')
    const [concepts, observations, patient, file] = await this.ask(config)
    known(observations)
    // If the concept is not found, the empty object leaves unit and normal range undefined. A
    // plain graph is still drawn, but one with reference data fails the datatype check below.
    const concept = (concepts.data.results[0] ?? {}) as YConcept
    const person = patient?.data.person
    // Reference data forces the Age axis, so whenever there is a file the patient was asked for as
    // well, and gender and age can select its rows.
    const age = AgeUtil.differenceInMonths(calendarDay(person?.birthdate))
    const csv = file?.data ?? ''
    const reference = file && new ObservationGraphReference(csv, config, person?.gender, age, concept.units)
    // The replacements are functions so that a "$" in a concept name or title is put in as it
    // stands; in a plain replacement string, sequences such as "$&" have a special meaning.
    if (reference && concept.datatype?.name !== 'Numeric')
      throw new Error(
        CONCEPT_NOT_NUMERIC.replace(':conceptName', () => String(config.yAxisConcepts[0])).replace(
          ':placeErrorAccurred',
          () => `${this.title} config in growthChartReference.csv`,
        ),
      )
    // The columns must be checked before the lines are made: with a missing column no row could be
    // matched to the child, and the curves would be silently empty or wrong.
    reference?.validate()
    // The range comes from the first y concept. The same fields in the settings are not taken over
    // by the config.
    config.lowNormal = concept.lowNormal
    config.hiNormal = concept.hiNormal
    // This step also appends the names of the reference lines to config.yAxisConcepts, so the
    // chart settings are tried on the config as it will be drawn.
    const lines = GraphModel.create(
      observations.data,
      person,
      config,
      reference?.createObservationGraphReferenceLines(),
    )
    // What can't be drawn is refused here, where the control can still say so under its title.
    chartSettings(config, lines)
    return { config, lines }
  }

  private ask(config: ObservationGraphConfig) {
    const { conceptSetService, observationsService, patientService } = this.services
    const { patientUuid, visitUuid } = this.inputs
    const v = `custom:${CustomRepresentationBuilder.build(FIELDS, 'setMembers', 1)}`
    // The order must match the destructuring in fetch. A request that isn't needed leaves
    // undefined in its place.
    return Promise.all([
      conceptSetService.getConcept({ name: config.yAxisConcepts[0] ?? '', v }),
      observationsService.find({
        patientUuid,
        conceptNames: config.getAllConcepts(),
        numberOfVisits: config.numberOfVisits,
        visitUuid,
        filterObsWithOrders: false,
      }),
      config.displayForAge() ? patientService.getPatient(patientUuid) : undefined,
      config.shouldDrawReferenceLines() ? this.readCurves(config.getReferenceDataFileName()) : undefined,
    ])
  }

  /** A device's store answers nothing for a file that is missing; a server answers 404. */
  private async readCurves(file: string) {
    const { appService, configFaults } = this.services
    // Just a 404 is swallowed, which leaves the answer undefined and leads to the refusal below.
    // Other failures, such as a lost connection, go on to reject the load.
    const answer = await appService.loadCsvFileFromConfig(file).catch(failure => {
      if (failureStatus(failure) !== 404) throw failure
    })
    const settings = this.inputs.params?.config
    if (typeof answer?.data === 'string') return { data: answer.data }
    return configFaults.refuse(`There is no file ${file}`, `${placeOf(settings)}.referenceData`)
  }
}
