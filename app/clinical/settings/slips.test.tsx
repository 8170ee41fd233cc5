/*
 * Opens the clinical page and the registration desk on a simulated hospital whose configuration
 * has deliberate slips, and compares the messages word for word. The records at the top join each
 * wrong section to its message, while the slips of other files have their messages in a list of
 * their own. The tests also look at what is still drawn, offered or saved in spite of a slip.
 * Others turn the question round: a right configuration, or a name that the server won't tell
 * about, must cause no message. Answers of the server are replaced before the step that asks for
 * them.
 */
import { screen, waitFor } from '@testing-library/react'
import { expect, it } from 'vitest'
import { cases } from '../../../sandbox/server/hospital/cases'
import { V1 } from '../../../sandbox/server/http/paths'
import { aClinicalPage, dashboardOf } from '../../../tests/device/clinicalPage'
import { ConceptSetForm } from '../../common/conceptSet/form/conceptSetForm'
import { toSave } from '../../common/conceptSet/testForms'
import { unshown } from '../../common/displayControls/frame/testControls'
import { calculateUniformDose } from '../../common/domain/orders/dose'
import { daysOf } from '../../common/domain/orders/drugs/lineArithmetic'
import { aDesk } from '../../registration/testDesk'
import { prepareDashboard } from '../start/prepareDashboard'
import { namesToAskFor } from './knownNames'

/**
 * Has no type: the flag alone makes it a section of observations.
 */
const findings = (dashboardConfig: object) => ({ isObservation: true, dashboardConfig })
/**
 * A slip within the markup is reported at the `config` of the section, not at a place in the
 * template.
 */
const drawn = (template: string) => ({ type: 'custom', config: { template } })

/** Each section has one slip: by its fault, which the message joins to file and key. */
const ON_DASHBOARD = {
  'There is no concept "Pulze", in clinical/dashboard.json: own.sections.0.dashboardConfig.conceptNames': findings({
    conceptNames: ['Pulze'],
  }),
  'A list is expected, in clinical/dashboard.json: own.sections.1.dashboardConfig.conceptNames': findings({
    conceptNames: 'Pulse',
  }),
  'One of "latest", "initial" is expected, in clinical/dashboard.json: own.sections.2.dashboardConfig.scope': findings({
    scope: 'lates',
  }),
  'There is no section type "diagnoses", in clinical/dashboard.json: own.sections.3.type': { type: 'diagnoses' },
  'There is no order type "X-rays", in clinical/dashboard.json: own.sections.4.orderType': {
    type: 'ordersControl',
    orderType: 'X-rays',
  },
  'There is no file curve.csv, in clinical/dashboard.json: own.sections.5.config.referenceData': {
    type: 'observationGraph',
    config: { yAxisConcepts: ['Weight'], referenceData: 'curve.csv' },
  },
  'There is no value for patient-uuid="patient.id" of <zanvik-diagnosis>, in clinical/dashboard.json: own.sections.6.config':
    drawn('<zanvik-diagnosis patient-uuid="patient.id"></zanvik-diagnosis>'),
  'true or false is expected, in clinical/dashboard.json: own.sections.7.showCertainty': {
    type: 'diagnosis',
    showCertainty: 'no',
  },
  'There is no concept "Long drugs", in clinical/dashboard.json: own.sections.8.dashboardConfig.drugConceptSet': {
    type: 'drugOrderDetails',
    dashboardConfig: { drugConceptSet: 'Long drugs' },
  },
  'There is no concept "Metformine", in clinical/dashboard.json: own.sections.9.dashboardConfig.drugs': {
    type: 'chronicTreatmentChart',
    dashboardConfig: { drugs: ['Metformine'] },
  },
  'There is no concept "Vital", in clinical/dashboard.json: own.sections.10.formGroup': {
    type: 'forms',
    formGroup: ['Vital'],
  },
  'x axis not defined for graph: , in clinical/dashboard.json: own.sections.11.config': {
    type: 'observationGraph',
    config: { yAxisConcepts: ['Weight'] },
  },
  'A text is expected, in clinical/dashboard.json: own.sections.12.customLinks.0.url': {
    type: 'navigationLinksControl',
    customLinks: [{ title: 'Ward' }],
  },
  'A record is expected, in clinical/dashboard.json: own.sections.13': 'diagnosis',
  'An identifier is expected, in clinical/dashboard.json: own.sections.14.dashboardConfig.encounterUuid': findings({
    encounterUuid: 'the first',
  }),
  '<latest-obs> has no concept-names, in clinical/dashboard.json: own.sections.15.config': drawn(
    '<latest-obs patient-uuid="patient.uuid" concept-nams=\'["Pulse"]\'></latest-obs>',
  ),
  'There is no section type "constructor", in clinical/dashboard.json: own.sections.16.type': { type: 'constructor' },
  'A record is expected, in clinical/dashboard.json: own.sections.17.dashboardConfig': {
    type: 'flowSheet',
    allFlowSheetDetails: { obsConcepts: ['Pulse'] },
  },
  'A list is expected: concept-names of <latest-obs>, in clinical/dashboard.json: own.sections.18.config': drawn(
    '<latest-obs patient-uuid="patient.uuid" concept-names="Pulse"></latest-obs>',
  ),
}
/** Sections that are shown as they are. */
const NAMED_ONLY = {
  'There is no value "patient.age.years", in clinical/dashboard.json: own.sections.19.config': drawn(
    '{% if patient.age.years < 5 %}Weigh the child{% endif %}',
  ),
}
/** Sections that show the rest, or for this patient nothing. */
const BESIDES = {
  'There is no concept "Tuberculoses", in clinical/dashboard.json: other.sections.0.templateName': {
    type: 'diseaseTemplate',
    templateName: 'Tuberculoses',
  },
  'There is no address field "village", in clinical/dashboard.json: other.sections.1.addressFields': {
    type: 'patientInformation',
    addressFields: ['village', 'cityVillage'],
  },
  'There is no person attribute "phone", in clinical/dashboard.json: other.sections.2.patientAttributes': {
    type: 'patientInformation',
    patientAttributes: ['phone'],
  },
  'There is no concept source "Short codes", in clinical/dashboard.json: other.sections.3.headingConceptSource': {
    type: 'obsToObsFlowSheet',
    headingConceptSource: 'Short codes',
  },
  'There is no value for "{{patientUid}}", in clinical/dashboard.json: other.sections.4.customLinks.0.url': {
    type: 'navigationLinksControl',
    customLinks: [{ title: 'Ward', url: '../ward/{{patientUid}}' }],
  },
}

/** Nothing is to be said of it. Capitals don't matter. */
const IN_ORDER = {
  type: 'observationGraph',
  config: { yAxisConcepts: ['weight'], xAxisConcept: 'observationdatetime' },
}

/**
 * Right entries stand between the wrong ones on purpose. "urgent" is accepted in small letters
 * while "Fast" beside it is not; "Drop", "Oral" and "supporter" are known names. A message about
 * one of them would upset the count in the test below. Some slips concern the place of a setting
 * rather than its value, such as `inputOptionsConfig` outside a tab.
 */
const ELSEWHERE = {
  'app.json': {
    allowConsultationWhenNoOpenVisit: true,
    config: {
      showFormDate: true,
      recentPatientsDuration: 'two weeks',
      quickPrints: 'no',
      conceptSetUI: {
        'Pulse Data': { multiple: 1_000_000_000 },
        'pulse data': { required: true },
        'Tobaco Use': { dropdown: true },
        defaults: { Postur: 'Sitting' },
      },
      obsIgnoreList: ['Registration Fees', 'registration fee'],
      patientContext: { personAttributes: ['phone'], additionalPatientIdentifiers: ['National-ID'] },
      otherInvestigationsMap: { Radiology: 'X-rays' },
      defaultVisitType: 'OPDD',
      enableRadiologyOrderOptions: ['urgent', 'Fast'],
      program: { caseWorker: { required: 'yes' }, caseWroker: { required: true } },
      programDisplayControl: { programAttributes: ['supporter', 'suporter'] },
    },
  },
  'extension.json': {
    list: { extensionPointId: 'org.zanvik.patient.serch', type: 'config' },
    board: { extensionPointId: 'org.zanvik.clinical.consultation.board', type: 'lnk', url: 'orders' },
    tests: { extensionPointId: 'org.zanvik.clinical.consultation.board', type: 'link', url: 'investigations' },
    template: { extensionPointId: 'org.zanvik.clinical.conceptSetGroup.observations', type: 'config' },
    hidden: {
      extensionPointId: 'org.zanvik.clinical.treatment.links',
      type: 'link',
      requiredPrivilege: 'app:clincal',
      shortcutKey: 'CLINICAL_PHARMACY_KEY',
    },
    people: {
      extensionPointId: 'org.zanvik.patient.search',
      type: 'config',
      extensionParams: { forwardUrl: '#/{{configName}}/patients/{{patientUuid}}' },
    },
    nowhere: { extensionPoint: 'org.zanvik.clinical.treatment.links', type: 'link' },
  },
  'medication.json': {
    inputOptionsConfig: { isDropDown: true },
    commonConfig: {
      doseFractions: [{ value: 5, label: '½' }],
      doseUnits: [{ name: 'Tablet(s)' }, { name: 'Pill' }],
      dispensingUnits: [{ name: 'Drop' }, { name: 'Box' }],
      durationUnits: [
        { name: 'Jour(s)', factor: 1 },
        { name: 'Nights', factor: 1 },
      ],
      routes: [{ name: 'Oral' }, { name: 'Orral' }],
      frequencies: [{ name: 'Every 9 hours', frequencyPerDay: 2.7 }],
      dosingInstructions: [{ name: 'With tea' }],
      drugOrderHistoryConfig: { view: 'default' },
    },
    tabConfig: { few: { showDoseFractions: true, inputOptionsConfig: { hiddenFields: 'sos', isDropdown: true } } },
  },
}
/**
 * The messages for the slips in `ELSEWHERE`, in no binding order. Patterns serve where the message
 * lists all that would be allowed. Each pattern has to begin with "^", which `messageOf` takes
 * off.
 */
const TOLD = [
  '"allowConsultationWhenNoOpenVisit" belongs in "config", in clinical/app.json',
  '"showFormDate" is written "showFormsDate", in clinical/app.json: config',
  '"showDoseFractions" belongs in "inputOptionsConfig", in clinical/medication.json: tabConfig.few',
  '"isDropdown" is written "isDropDown", in clinical/medication.json: tabConfig.few.inputOptionsConfig',
  '"inputOptionsConfig" belongs in a tab of "tabConfig", in clinical/medication.json',
  '"drugOrderHistoryConfig" belongs in a tab of "tabConfig", in clinical/medication.json: commonConfig',
  'There is no dose unit "Pill", in clinical/medication.json: commonConfig.doseUnits.1.name',
  'There is no dispensing unit "Box", in clinical/medication.json: commonConfig.dispensingUnits.1.name',
  'There is no duration unit "Nights", in clinical/medication.json: commonConfig.durationUnits.1.name',
  'There is no route "Orral", in clinical/medication.json: commonConfig.routes.1.name',
  'There is no frequency "Every 9 hours", in clinical/medication.json: commonConfig.frequencies.0.name',
  'A whole number from 0 to 36500 is expected, in clinical/app.json: config.recentPatientsDuration',
  'true or false is expected, in clinical/app.json: config.quickPrints',
  /^One of org.*conceptSetGroup\.observations.* in clinical\/extension.json: list.extensionPointId$/,
  '"link" is expected, in clinical/extension.json: board.type',
  'A whole number from 0 to 100 is expected, in clinical/app.json: config.conceptSetUI.Pulse Data.multiple',
  'A list is expected, in clinical/medication.json: tabConfig.few.inputOptionsConfig.hiddenFields',
  'A number between 0 and 1 is expected, in clinical/medication.json: commonConfig.doseFractions.0.value',
  'There is no concept spelt "pulse data", in clinical/app.json: config.conceptSetUI',
  'There is no concept spelt "Tobaco Use", in clinical/app.json: config.conceptSetUI',
  'There is no concept spelt "Postur", in clinical/app.json: config.conceptSetUI.defaults',
  'There is no concept "Registration Fees", in clinical/app.json: config.obsIgnoreList',
  'There is no person attribute "phone", in clinical/app.json: config.patientContext.personAttributes',
  'There is no kind of number "National-ID", in clinical/app.json: config.patientContext.additionalPatientIdentifiers',
  'There is no order type "X-rays", in clinical/app.json: config.otherInvestigationsMap.Radiology',
  'There is no visit type "OPDD", in clinical/app.json: config.defaultVisitType',
  'One of "Urgent", "NeedsPrint" is expected, in clinical/app.json: config.enableRadiologyOrderOptions.1',
  'true or false is expected, in clinical/app.json: config.program.caseWorker.required',
  'There is no program attribute "caseWroker", in clinical/app.json: config.program',
  'There is no program attribute "suporter", in clinical/app.json: config.programDisplayControl.programAttributes',
  'There is no screen at "#/{{configName}}/patients/{{patientUuid}}", in clinical/extension.json: people.extensionParams.forwardUrl',
  'There is no privilege "app:clincal", in clinical/extension.json: hidden.requiredPrivilege',
  'There is no one-letter text "CLINICAL_PHARMACY_KEY", in clinical/extension.json: hidden.shortcutKey',
  /^One of "concept-set-group.observations".* in clinical\/extension.json: tests.url$/,
  'A record is expected, in clinical/extension.json: template.extensionParams',
  'There is no extension point "", in clinical/extension.json: nowhere.extensionPointId',
]
/**
 * The common beginning is put before a text, with its two blanks. A pattern loses its first
 * character, the "^": the real message starts with "Incorrect Configuration", so `^One of` could
 * never match, while `One of` is found further on.
 */
const messageOf = (fault: string | RegExp) =>
  typeof fault === 'string'
    ? `Incorrect Configuration:  ${fault}`
    : expect.stringMatching(new RegExp(fault.source.slice(1)))

it('names every slip of the clinical files, and no section of a dashboard says "none" for one', async () => {
  // Kept apart from the sections that are merely named, since one failed frame is expected for
  // each of these.
  const unusable = Object.values(ON_DASHBOARD)
  // The order decides the numbers in the messages: the unusable ones are `own.sections.0` to `18`,
  // and the one that is only named follows as `19`. Whoever inserts a section in the middle has to
  // renumber those after it.
  const own = { title: 'Own', displayByDefault: true, sections: [...unusable, ...Object.values(NAMED_ONLY)] }
  const other = { title: 'Other', sections: Object.values(BESIDES) }
  // A tab without a slip. It has no entry among the messages, so one about it would be too many.
  const right = { title: 'Right', sections: [IN_ORDER] }
  const files = { ...ELSEWHERE, 'dashboard.json': { own, right, other } }
  const { draw, errors, open, page } = await aClinicalPage({ files })
  prepareDashboard(page)
  await open(dashboardOf(cases.longTerm))
  draw()
  // The keys of the three records are themselves the messages. Equal keys would melt into one
  // here, and the count at the end would no longer fit.
  const faults = [...Object.keys({ ...ON_DASHBOARD, ...NAMED_ONLY, ...BESIDES }), ...TOLD].map(messageOf)
  // Names are looked up while the page is in use, so their messages come little by little and in
  // no fixed order. `arrayContaining` overlooks surplus ones.
  await waitFor(() => expect(errors()).toEqual(expect.arrayContaining(faults)), { timeout: 60_000 })
  // Exactly the unusable sections of the open tab have failed. The one with an unknown value in
  // its template isn't among them.
  await waitFor(() => expect(unshown()).toEqual(unusable.map(() => 'failed')), { timeout: 20_000 })
  // Makes up for `arrayContaining`: a message more than expected fails here. It has to come after
  // the waiting, when the expected ones are in.
  expect(errors().filter(text => text.startsWith('Incorrect'))).toHaveLength(faults.length)
  // A section that can't be drawn mustn't read like a patient without findings, for somebody may
  // decide on a treatment by it.
  expect(screen.queryAllByText(/nothing|no data|was recorded/i)).toEqual([])
}, 90_000)

it('shows what is right beside a slip, and a section whose looks alone are wrong', async () => {
  // "wards" is no link that exists, "home" is. One of the two remains, which is counted below.
  const links = { type: 'navigationLinksControl', showLinks: ['wards', 'home'] }
  // "half" is no display type. That key is among those whose slip leaves the section usable, so
  // the diagnoses must appear all the same.
  const diagnosis = { type: 'diagnosis', title: 'Illness', displayType: 'half' }
  // The positions count again: the text is 0, the diagnoses 1, the links 2. The null at 3 is
  // passed over without a message.
  const sections = ['text', diagnosis, links, null, { type: 'programs' }]
  // Both tabs have the same title, and the later one is reported for it.
  const tabs = { own: { title: 'Own', displayByDefault: true, sections }, other: { title: 'Own', sections: [] } }
  const { draw, errors, open } = await aClinicalPage({ files: { 'dashboard.json': tabs } })
  await open(dashboardOf(cases.longTerm))
  draw()
  // Proves that the section with the wrong display type is drawn, and gives the rest of the page
  // time to appear.
  await screen.findByText(/Diabetes Mellitus/, {}, { timeout: 20_000 })
  expect(unshown()).toContain('failed')
  await waitFor(() => expect(document.querySelector('.links')?.childElementCount).toBe(1))
  // Compared as a whole, so the order is fixed and there may be no fifth message, neither for the
  // null nor for the programs.
  expect(errors()).toEqual([
    messageOf('A record is expected, in clinical/dashboard.json: own.sections.0'),
    expect.stringContaining('own.sections.1.displayType'),
    expect.stringContaining('own.sections.2.showLinks.0'),
    messageOf('Another tab is called "Own", in clinical/dashboard.json: other'),
  ])
})

it('leaves to a file what its override doesn’t say, and names what both of them lack', async () => {
  // Lacks type and address, so that each entry below can say which of them it adds.
  const board = { extensionPointId: 'org.zanvik.clinical.consultation.board' }
  const note = { type: 'custom', config: { template: '<p>Wash your hands</p>' } }
  // With `shouldOverRideConfig` the files admit an override; its contents follow below.
  const { device, errors, open, page } = await aClinicalPage({
    files: {
      'extension.json': { shouldOverRideConfig: true, orders: { ...board, type: 'link', url: 'orders', order: 1 } },
      'dashboard.json': {
        shouldOverRideConfig: true,
        own: { title: 'Own', displayByDefault: true, sections: { note } },
      },
    },
  })
  // The override of `orders` gives only a new order, and that of the note has no `config`: both
  // rely on the file for the rest. The board `own` is in the override alone. It has no address,
  // and its order is a word.
  const changes = {
    'extension.json': { orders: { ...board, order: 3 }, own: { ...board, type: 'link', order: 'first' } },
    'dashboard.json': { own: { sections: { note: { type: 'custom', title: 'Hygiene' } } } },
  }
  // What is added as a fault is here an ordinary answer with status 200. It has to be in place
  // before the page is opened, which reads the files.
  for (const [name, body] of Object.entries(changes))
    device.server.faults.add({ request: `/implementation_config/*/clinical/${name}`, status: 200, body })
  await open(dashboardOf(cases.longTerm))
  // A wrong value that stands in the override is reported there. What neither of the two says, the
  // address of `own`, is reported for the file. That `orders` and the note are incomplete in the
  // override alone causes no message.
  expect(errors()).toEqual([
    messageOf('A number is expected, in the override of clinical/extension.json: own.order'),
    expect.stringMatching(/^Incorrect.* expected, in clinical\/extension.json: own.url$/),
  ])
  // The address comes from the file and the order 3 from the override. `own` is still in the list,
  // and there is no third board.
  expect(page.clinicalAppConfigService.getAllConsultationBoards()).toMatchObject([{ url: 'orders', order: 3 }, board])
})

it('offers no drug unit or route that the server would refuse, and leaves no list empty', async () => {
  // Each setting fails in its own way: the routes have no right entry, the dose units have one of
  // two, the defaults for tablets have a right unit beside a wrong route, and the unit of the
  // duration is unknown altogether.
  const inputOptionsConfig = {
    routes: ['Orral'],
    doseUnits: ['Tablet(s)', 'Pill'],
    defaultDurationUnit: 'Days',
    drugFormDefaults: { Tablet: { doseUnits: 'Tablet(s)', route: 'Mouth' } },
  }
  const { errors, open, page } = await aClinicalPage({
    files: { 'medication.json': { tabConfig: { few: { inputOptionsConfig } } } },
  })
  await open(dashboardOf(cases.longTerm))
  // The options belong to the tab "few", so its name must be given to get them.
  const config = await page.treatmentConfig('few')
  // The only route that was set is unknown. An empty list would leave nothing to choose, so the
  // routes of the hospital are offered instead.
  expect(config.getRoutes().map(({ name }) => name)).toContain('Oral')
  // Here a right entry is left, so the list stays as narrow as it was meant, without "Pill".
  expect(config.getDoseUnits().map(({ name }) => name)).toEqual(['Tablet(s)'])
  expect(config.inputOptionsConfig).toMatchObject({ drugFormDefaults: { Tablet: { doseUnits: 'Tablet(s)' } } })
  // An unknown default is dropped and not handed on, since nothing in the list would correspond to
  // it.
  expect(config.inputOptionsConfig.defaultDurationUnit).toBeUndefined()
  const place = 'in clinical/medication.json: tabConfig.few.inputOptionsConfig'
  // "Pill" is told before "Orral", although the routes come first in the settings above.
  expect(errors()).toEqual([
    messageOf(`There is no "Pill" among the doseUnits, ${place}.doseUnits`),
    messageOf(`There is no "Orral" among the routes, ${place}.routes`),
    messageOf(`There is no "Mouth" among the routes, ${place}.drugFormDefaults.Tablet.route`),
    messageOf(`There is no "Days" among the durationUnits, ${place}.defaultDurationUnit`),
  ])
})

it('adds a part of a tablet that is written as a text, and counts a week as seven days', async () => {
  // The unit has no factor; its name is enough for the app to know its length.
  const commonConfig = { doseFractions: [{ value: '0.5', label: '½' }], durationUnits: [{ name: 'Week(s)' }] }
  const { errors, open, page } = await aClinicalPage({ files: { 'medication.json': { commonConfig } } })
  await open(dashboardOf(cases.longTerm))
  const { doseFractions, durationUnits } = await page.treatmentConfig()
  // 2 and a half make 2.5. Were the fraction still a text, a plain "+" would join the two to
  // "20.5".
  expect(calculateUniformDose({ dose: 2, doseFraction: doseFractions[0] })).toBe(2.5)
  // Two weeks of seven days make 14. Counted as single days they would be 2, and the patient would
  // get too little of the drug.
  expect(daysOf(2, 'Week(s)', durationUnits)).toBe(14)
  expect(errors()).toEqual([])
})

it('names what a field of a template cannot have or begin with, and a rule that no field has', async () => {
  // Two sorts of slips: a beginning that the field can't have, such as "four" for a number or
  // "Dieet" beside the right "Diet", and a setting that doesn't suit the field, such as
  // `multiSelect`. "Daily Work" and "Right Foot" have a right beginning beside a wrong setting, to
  // show that the one survives the other.
  const conceptSetUI = {
    'Weeks to Next Review': { defaultValue: 'four' },
    'Main Worry': { defaultValue: 'Loosing Work' },
    'Right Foot': { defaultValue: 'Numb', freeTextAutocomplete: true },
    'Advice Topics': { multiSelect: true },
    'Daily Work': { defaultValue: 'Weaver', multiSelect: true },
    defaults: { 'Advice Topics': ['Diet', 'Dieet'], 'Left Foot': 'Nubm' },
  }
  const { device, errors, open, page } = await aClinicalPage({ files: { 'app.json': { config: { conceptSetUI } } } })
  await open(dashboardOf(cases.longTerm))
  // The first rule is in order. The second is for a field that doesn't exist. The third has braces
  // but no `return`, so its answer would be lost, and the last one answers with a key that no rule
  // may use.
  const body = `Zanvik.ConceptSet.FormConditions.rules = {
    'Right Foot': () => ({}),
    'Left Fot': () => ({}),
    'Left Foot': (_form, values) => { values['Left Foot'] && { disable: ['Right Foot'] } },
    'Daily Work': function (_form, values) { if (values['Daily Work']) return { enabled: ['Main Worry'] } },
  }`
  // The script has to be replaced before the form is opened, or the form would work with the rules
  // of the hospital.
  device.server.faults.add({ request: 'GET *formConditions.js', status: 200, body })
  const form = new ConceptSetForm(page, { conceptSetName: 'Chronic Care Review', observations: [], patient: {} })
  await form.open()
  // Waits until the names of concepts have been looked up; only then can the message about "Left
  // Fot" be expected.
  await page.settingNames.tellUnknown(page.knownConcepts.names)
  // The right beginnings are there, "Weaver" and "Numb" in spite of the settings beside them, and
  // of the two topics only "Diet". The fields with a wrong beginning have stayed empty and are not
  // in the text.
  expect(toSave(form.rootObservation)).toBe('+Daily Work=Weaver, +Foot Check[+Right Foot=Numb], +Advice Topics=Diet')
  const place = 'in clinical/app.json: config.conceptSetUI'
  // Only the actual messages are sorted. The list below must be written in that order, in which a
  // quotation mark comes before the letters.
  expect(errors().sort()).toEqual([
    messageOf(`"Advice Topics" can't begin with "Dieet", ${place}.defaults.Advice Topics`),
    messageOf(`"Daily Work" can't have "multiSelect", ${place}.Daily Work.multiSelect`),
    messageOf(`"Left Foot" can't begin with "Nubm", ${place}.defaults.Left Foot`),
    messageOf(`"Main Worry" can't begin with "Loosing Work", ${place}.Main Worry.defaultValue`),
    messageOf(`"Right Foot" can't have "freeTextAutocomplete", ${place}.Right Foot.freeTextAutocomplete`),
    messageOf(`"Weeks to Next Review" can't begin with "four", ${place}.Weeks to Next Review.defaultValue`),
    messageOf(`A rule can't answer "enabled", in clinical/formConditions.js: rules.Daily Work`),
    messageOf('There is no "return", in clinical/formConditions.js: rules.Left Foot'),
    messageOf('There is no concept spelt "Left Fot", in clinical/formConditions.js: rules'),
  ])
})

it.each([
  ['formConditions.js', 'ConceptSet.FormConditions.rule', 'clinical/formConditions.js', 'rules'],
  ['fieldValidation.js', 'Registration.customValidators', 'registration/fieldValidation.js', 'customValidator'],
  ['fieldValidation.js', 'Registration.AttributesConditions.Rules', 'registration/fieldValidation.js', 'rules'],
])('names the record of %s whose rules nobody would ask: %s', async (script, record, file, meant) => {
  // The script fills a record whose name is nearly right. It runs without an error, so nothing but
  // the message would show that its rules have no effect.
  const body = `Zanvik.${record} = {}`
  // Only the last part of the name is quoted: "rule" for `ConceptSet.FormConditions.rule`, "Rules"
  // for the conditions of attributes.
  const told = [messageOf(`"${record.split('.').at(-1)}" is written "${meant}", in ${file}`)]
  // This script belongs to the registration, and so the desk is needed in place of the clinical
  // page.
  if (script === 'fieldValidation.js') {
    const { errors, newPatient } = await aDesk({ config: {}, extensions: {}, script: body })
    await newPatient()
    return expect(errors()).toEqual(told)
  }
  const { device, errors, open, page } = await aClinicalPage({ files: {} })
  device.server.faults.add({ request: `GET *${script}`, status: 200, body })
  await open(dashboardOf(cases.longTerm))
  // Waits for the script itself, so that the messages aren't read before it has run.
  await page.formConditions.load()
  expect(errors()).toEqual(told)
})

it('names a section of a visit without settings, which would be left out', async () => {
  // On the dashboard a section of diagnoses may do without settings. In a visit even this type
  // needs its `config`.
  const own = { title: 'Own', displayByDefault: true, sections: [{ type: 'diagnosis' }] }
  const { errors, open } = await aClinicalPage({ files: { 'visit.json': { own } } })
  await open(dashboardOf(cases.longTerm))
  expect(errors()).toEqual([messageOf('A section needs a "config", in clinical/visit.json: own.sections.0')])
})

it('names every slip of the patient form, and works without these settings', async () => {
  // Right values stand here too: the household size of 4 and the pattern for "telephone", where
  // only the field is unknown. The single bracket for `givenName` can't be read as a regular
  // expression. "{{patientId}}" is a value that the address can't be given, while "vist" leads to
  // no screen.
  const config = {
    showLastName: 'yes',
    fieldValidation: { givenName: { pattern: '(', errorMessage: 'So?' }, telephone: { pattern: '\\d+' } },
    mandatoryPersonAttributes: ['fathersName'],
    prepopulateFields: ['Distrikt'],
    addressHierarchy: { strictAutocompleteFromLevel: 'village' },
    patientSearchResults: { address: { fields: ['city_vilage'] }, personAttributes: { fields: ['phone'] } },
    patientInformation: {
      household: { attributes: ['houseHold'] },
      defaults: { education: 'Scool', belowPovertyLine: 'yes', householdSize: 4 },
    },
    searchByIdForwardUrl: '/patient/{{patientId}}',
    afterVisitSaveForwardUrl: '#/patient/{{patientUuid}}/vist',
    defaultVisitType: 'OPDD',
    defaultIdentifierPrefix: 'ZZ',
  }
  const extensions = {
    // Here any type is right.
    chart: { extensionPointId: 'org.zanvik.registration.patient.search.result.action', type: 'action', label: 'Chart' },
    next: { extensionPointId: 'org.zanvik.registration.patient.next', type: 'conf' },
  }
  // `familyName` and `age` work out an answer but don't return it, and `givenName` has its
  // function under a wrong name. The rule for `gender` has two slips in one answer: the section
  // "houshold" and the key "shown". The validator for `address.cityVillage` is right, and no
  // message may name it.
  const script = `
    Zanvik.Registration.customValidator = {
      phoneNumbr: { method: () => false },
      'age.day': { method: () => false },
      givenName: { methd: () => false },
      familyName: { method(_field, value) { value !== 'X' } },
      'address.cityVillage': { method: () => true },
    }
    Zanvik.Registration.AttributesConditions.rules = {
      gendr: () => ({}),
      gender: () => ({ hide: ['household', 'houshold'], shown: ['household'] }),
      age: patient => { patient.age.years < 15 && { hide: ['household'] } },
    }`
  // One desk gets the settings, the extensions and the script together, so a slip in one of them
  // mustn't keep those in the others from being told.
  const { errors, newPatient } = await aDesk({ config, extensions, script })
  await newPatient()
  // Both sides are sorted, so the list below may stand in whatever order reads best. It has to be
  // complete, for one message more or less fails.
  expect(errors().sort()).toEqual(
    [
      'true or false is expected, in registration/app.json: config.showLastName',
      '"config" is expected, in registration/extension.json: next.type',
      'A pattern that can be read is expected, in registration/app.json: config.fieldValidation.givenName.pattern',
      'There is no person attribute "fathersName", in registration/app.json: config.mandatoryPersonAttributes',
      'There is no person attribute "houseHold", in registration/app.json: config.patientInformation.household.attributes',
      'There is no level of the address "Distrikt", in registration/app.json: config.prepopulateFields',
      'There is no address field "village", in registration/app.json: config.addressHierarchy.strictAutocompleteFromLevel',
      'There is no address column "city_vilage", in registration/app.json: config.patientSearchResults.address.fields',
      'There is no person attribute "phone", in registration/app.json: config.patientSearchResults.personAttributes.fields',
      'There is no field "telephone", in registration/app.json: config.fieldValidation',
      'There is no visit type "OPDD", in registration/app.json: config.defaultVisitType',
      '"education" can\'t begin with "Scool", in registration/app.json: config.patientInformation.defaults.education',
      '"belowPovertyLine" can\'t begin with "yes", in registration/app.json: config.patientInformation.defaults.belowPovertyLine',
      'There is no screen at "#/patient/{{patientUuid}}/vist", in registration/app.json: config.afterVisitSaveForwardUrl',
      'There is no value for "{{patientId}}", in registration/app.json: config.searchByIdForwardUrl',
      'There is no field "phoneNumbr", in registration/fieldValidation.js: customValidator',
      'There is no field "age.day", in registration/fieldValidation.js: customValidator',
      'There is no "return", in registration/fieldValidation.js: customValidator.familyName',
      'There is no "return", in registration/fieldValidation.js: AttributesConditions.rules.age',
      '"givenName" has no function "method", in registration/fieldValidation.js: customValidator',
      'There is no field "gendr", in registration/fieldValidation.js: AttributesConditions.rules',
      'A rule can\'t answer "shown", in registration/fieldValidation.js: AttributesConditions.rules',
      'There is no section "houshold", in registration/fieldValidation.js: AttributesConditions.rules',
      'There is no source of numbers with the prefix "ZZ", in registration/app.json: config.defaultIdentifierPrefix',
    ]
      .map(messageOf)
      .sort(),
  )
})

it.each([
  ['online', undefined],
  ['chrome-app', undefined],
  ['online', 'health_post_config'],
  ['chrome-app', 'health_post_config'],
] as const)('finds nothing wrong with a right configuration: %s, %s', async (platform, configuration) => {
  // No files are given, so the configuration of the simulated hospital itself is checked: two
  // platforms, each with and without the one for a health post. `undefined` leaves the choice to
  // the page.
  const { errors, open, page } = await aClinicalPage({ platform, configuration })
  await open(dashboardOf(cases.longTerm))
  // An empty list proves something only when the lookups are over. They are therefore started here
  // and waited for, instead of at whatever time the page gets round to them.
  await page.settingNames.tellUnknown(await namesToAskFor(page))
  expect(errors()).toEqual([])
})

it('takes no text for missing that the hospital has in English alone', async () => {
  const { device, errors, open, page } = await aClinicalPage()
  // The French texts of the hospital are replaced by an empty record, so what it calls its own
  // things is there in English only.
  device.server.faults.add({ request: 'GET /zanvik_config/*/locale_fr.json', status: 200, body: {} })
  // The language changes after the answer is replaced and before the dashboard opens, so that the
  // settings are checked in French.
  await page.$zanvikTranslate.use('fr')
  await open(dashboardOf(cases.longTerm))
  await page.settingNames.tellUnknown(await namesToAskFor(page))
  expect(errors()).toEqual([])
})

it.each([403, 500])('says nothing of names that the server answers with %s', async status => {
  // The same slips as in the first test, where each has its message. Here only the answer of the
  // server differs.
  const patientContext = { additionalPatientIdentifiers: ['National-ID'] }
  const program = { caseWroker: { required: true } }
  const config = { patientContext, program, obsIgnoreList: ['Registration Fees'] }
  const link = {
    extensionPointId: 'org.zanvik.clinical.treatment.links',
    type: 'link',
    requiredPrivilege: 'app:clincal',
  }
  const { device, errors, open, page } = await aClinicalPage({
    files: { 'app.json': { config }, 'extension.json': { link } },
  })
  // Opened while the server still answers. The refusals come afterwards, so that they meet the
  // lookups of names and not the loading of the page.
  await open(dashboardOf(cases.longTerm))
  const body = { error: { message: 'Privileges required' } }
  // One resource for each slip above: the ignored concept, the kind of number, the privilege of
  // the link and the attribute of the program.
  for (const resource of ['concept', 'idgen/identifiertype', 'privilege', 'programattributetype'])
    device.server.faults.add({ request: `GET ${V1}/${resource}`, status, body })
  await page.settingNames.tellUnknown(await namesToAskFor(page))
  // A refused or failed request isn't the answer "no such name". A message would send somebody
  // after a setting that may be right.
  expect(errors()).toEqual([])
})
