import { describe, expect, it, vi } from 'vitest'
import type { User } from '../../auth/user'
import { consultationMapperOf } from '../../domain/consultation/consultationMapper'
import { emptyEncounter } from '../../domain/emptyEncounter'
import { list } from '../../page/model'
import type { ObservationRecord } from '../../records/encounter'
import { ConceptSetForm } from '../form/conceptSetForm'
import { ConceptSetSection } from '../sections/conceptSetSection'
import { ObservationForm } from '../sections/observationForm'
import type { ObservationPageSection } from '../sections/observationPageSection'
import { aFormPage, answer, field, saved, toSave } from '../testForms'
import type { MultiSelectObservation } from '../tree/multiSelectObservation'
import type { TabularObservations } from '../tree/tabularObservations'
import type { SavedNode } from '../tree/treeNode'
import { ConceptSetGroupController, getNormalized } from './conceptSetGroupController'
import { ConceptSetGroupPanelViewValidationHandler, ConceptSetGroupValidationHandler } from './validationHandlers'

async function aPanel() {
  const setting = await aFormPage()
  const { page, patient } = setting
  await page.scripts.ready()
  const user = page.session.currentUser as User
  const consultation = consultationMapperOf(page.configurations).map(emptyEncounter())
  const allTemplates = list<ObservationPageSection>()
  const panel = new ConceptSetGroupController(page, { allTemplates, patient, consultation, context: { patient } })
  panel.start()
  const section = (name: string, observations: ObservationRecord[] = [], extensionParams = {}) =>
    new ConceptSetSection(
      page,
      { extensionParams },
      user,
      page.conceptSetUiConfigService.getConfig()[name],
      observations,
      answer(name),
    )
  const forms = (await page.formService.getAllForms()).data
  const dataForm = (formName: string, observations: ObservationRecord[] = []) => {
    const { uuid = '', name = '' } = forms.find(each => each.name === formName && each.version === '1') ?? {}
    return new ObservationForm(page, uuid, user, name, '1', observations)
  }
  const triage = (observations?: ObservationRecord[]) => dataForm('Triage', observations)
  /** As the page does it. */
  const add = async <S extends ObservationPageSection>(added: S) => {
    Object.assign(added, { isAdded: true, klass: 'active' })
    if (!allTemplates.includes(added)) allTemplates.push(added)
    await vi.waitFor(
      () => expect('form' in added ? added.form?.tree.state : added.content?.state).toMatch(/shown|failed/),
      10_000,
    )
    return added
  }
  return { ...setting, user, consultation, allTemplates, panel, section, dataForm, triage, add }
}

const rootOf = ({ form }: ConceptSetSection) => form?.rootObservation ?? null

/** Types into the first control of a data-defined form. */
function enter({ component }: ObservationForm, value: unknown) {
  const { form, data } = component?.getState() ?? {}
  form?.onValueChanged(data?.children?.[0]?.key ?? '', { value })
}

it('the consultation hears of whatever is entered or taken away in the open section, and of nothing else', async () => {
  const { add, consultation, panel, section, triage } = await aPanel()
  const [review, form] = [
    section('Chronic Care Review'),
    triage([{ ...saved('Pulse', 70), formFieldPath: 'Triage.1/1-0' }]),
  ]
  const heard = (act: () => unknown) => {
    consultation.isEdited = false
    act()
    return consultation.isEdited
  }
  const stop = panel.watch(await add(review))
  const root = rootOf(review) as SavedNode
  const table = field<TabularObservations>(root, 'Home Medicine')
  const ulcer = field(root, 'Ulcer')
  expect([
    heard(() => review.minimizeInnerSections()),
    heard(() => review.validate()),
    heard(() => Object.assign(field(root, 'Waist Data'), { showComment: true })),
    heard(() => review.form?.open()),
    heard(() => Object.assign(field(root, 'Waist Data'), { comment: 'after lunch' })),
    heard(() => field<MultiSelectObservation>(root, 'Advice Topics').toggleSelection(answer('Diet'))),
    heard(() => review.form?.cloneNew(ulcer, root)),
    heard(() => review.form?.removeClonedObs(field(root, 'Ulcer', 1))),
    heard(() => Object.assign(field(root, 'Tablets a Day'), { value: 2 })),
    heard(() => table.rows[0] && review.form?.addRow(table, table.rows[0])),
    heard(() => void review.form?.upload(field(root, 'Ulcer Picture'), new File(['ulcer'], 'ulcer.png'))),
  ]).toEqual([false, false, false, false, true, true, true, true, true, true, true])
  expect(review.validate()).toEqual({ allow: false, errorMessage: 'FORM_STILL_UPLOADING_KEY' })
  stop()
  expect(heard(() => Object.assign(field(root, 'Tablets a Day'), { value: 3 }))).toBe(false)

  panel.watch(await add(form))
  const { awaitFile, onControlRemove, onValueChanged, showNotification } = form.component?.getState().form ?? {}
  const key = form.component?.getState().data.children?.[0]?.key ?? ''
  expect([
    heard(() => form.minimizeInnerSections()),
    heard(() => form.component?.showErrors()),
    heard(() => showNotification?.('Read this', 'success')),
    heard(() => enter(form, '80')),
    heard(() => enter(form, '81')),
    heard(() => onValueChanged?.(key, { comment: 'after a walk' })),
    heard(() => onControlRemove?.(key)),
    heard(() => awaitFile?.()),
  ]).toEqual([false, false, false, true, true, true, true, true])
})

describe('a section', () => {
  it('starts open and added with saved values, added by default, and otherwise neither', async () => {
    const { section } = await aPanel()
    const values = saved('Nutrition', [saved('Weight', 50)])
    const sections = [
      section('Nutrition', [values]),
      section('Nutrition', [], { default: true }),
      section('Nutrition', [{ ...values, voided: true }]),
    ]
    expect(sections.map(({ isLoaded, isOpen, isAdded }) => [isLoaded, isOpen, isAdded])).toEqual([
      [true, true, true],
      [false, false, true],
      [false, false, false],
    ])
  })

  it('opens and closes, may be taken away only while it has no value, and tells whether values are worked out', async () => {
    const { page, section, triage } = await aPanel()
    Object.assign(page.conceptSetUiConfigService.getConfig(), { Vitals: { computeDrugs: true } })
    const [filled, empty, form] = [
      section('Nutrition', [saved('Nutrition', [saved('Weight', 50)])]),
      section('Vitals'),
      triage(),
    ]
    for (const each of [filled, empty, form]) each.toggleDisplay()
    expect([filled.isOpen, empty.isOpen, form.isOpen, form.isLoaded]).toEqual([false, true, true, true])
    expect([filled, empty].map(each => [each.canToggle(), each.showComputeButton()])).toEqual([
      [false, false],
      [true, true],
    ])
    empty.hide()
    expect([empty.isOpen, form.clone().isOpen]).toEqual([false, true])
  })

  it('asks its rule once for each context, and is not on offer when that fails', async () => {
    const { section, errors } = await aPanel()
    const showIf = [
      'globalThis.asked = (globalThis.asked ?? 0) + 1',
      "return context.patient.gender === 'F' && asked < 3",
    ]
    const antenatal = section('Antenatal Visit', [], { showIf })
    const [woman, man] = [{ patient: { gender: 'F' } }, { patient: { gender: 'M' } }]
    expect([woman, man, woman].map(context => antenatal.clone().isAvailable(context))).toEqual([true, false, true])
    expect([antenatal.isAvailable(), errors()]).toEqual([false, [expect.stringContaining('showIf of Antenatal Visit')]])
  })

  it('calls a rule about the visit broken only when the missing visit does not explain its failure', async () => {
    const { section, errors } = await aPanel()
    const ask = (line: string, visitType?: object) => [
      section('Vitals', [], { showIf: [line] }).isAvailable({ visitType, patient: {} }),
      errors().length,
    ]
    expect(ask("return context.visitType.name === 'IPD'")).toEqual([false, 0])
    expect(ask('return context.visitType.name ===')).toEqual([false, 1])
    expect(ask('return context.visitType.kind.name', { name: 'IPD' })).toEqual([false, 2])
    expect(ask("context.visitType.name === 'IPD'", { name: 'IPD' })).toEqual([false, 3])
  })

  it('of a data-defined form takes the observations of its name and version, with dots in either', async () => {
    const { page } = await aFormPage()
    const paths = ['Dr. Rao.1.2/1-0', 'Dr. Rao.1.20/1-0', 'Dr. Rao.1/1-0', undefined]
    const observations = paths.map(formFieldPath => ({ ...saved('Weight', 50), formFieldPath }))
    const form = new ObservationForm(page, 'f', null, 'Dr. Rao', '1.2', observations)
    form.isAdded = false
    expect([form.observations, form.isAdded]).toEqual([[observations[0]], true])
  })

  it('keeps what was saved of a form that cannot be read', async () => {
    const { triage, device, patient } = await aPanel()
    const earlier = { ...saved('Weight', 50), formFieldPath: 'Triage.1/1-0' }
    const form = triage([earlier])
    device.server.faults.add({ request: `*form/${form.formUuid}`, status: 200, body: { resources: [{ value: '{' }] } })
    await expect(form.open({ patient })).rejects.toThrow(SyntaxError)
    form.readBack()
    expect([form.content?.state, form.component, form.observations]).toEqual(['failed', undefined, [earlier]])
  })
})

describe('the panel', () => {
  it('opens what the page marks active, and validates every section that was opened', async () => {
    const { panel, section, add, page, consultation, allTemplates } = await aPanel()
    allTemplates.push(
      section('History and Examination', [saved('History and Examination', [saved('History Notes', 'Cough')])]),
    )
    const nutrition = await add(section('Nutrition'))
    field(rootOf(nutrition), 'Weight').value = 500
    const vitals = await add(section('Vitals'))
    expect([panel.leftPanelConceptSet, nutrition.klass, consultation.lastvisited]).toEqual([vitals, '', vitals.id])
    expect(page.contextChangeHandler.execute()).toEqual({ allow: false })
    expect(allTemplates.map(({ isValid }) => isValid)).toEqual([undefined, false, true])
    await panel.showLeftPanelConceptSet(nutrition)
    expect(page.contextChangeHandler.execute().errorMessage).toBe('OBS_REFUSED_OUT_OF_RANGE_KEY')
  })

  it('lists what is on offer and added or pinned, and keeps a pin for the user', async () => {
    const { panel, section, allTemplates, user, device } = await aPanel()
    const nutrition = section('Nutrition')
    allTemplates.push(nutrition, section('Vitals', [], { default: true, showIf: ['return false'] }))
    expect(panel.listed).toEqual([])
    await panel.togglePref(nutrition)
    expect([panel.listed, user.favouriteObsTemplates]).toEqual([[nutrition], ['Nutrition']])
    const account = device.server.hospital.accounts.find(({ username }) => username === 'doctor')
    await vi.waitFor(() => expect(JSON.stringify(account)).toContain('"favouriteObsTemplates":"Nutrition"'))
  })

  it('adds copies, drops a removed one, and keeps the last one emptied', async () => {
    const { panel, section, add, allTemplates } = await aPanel()
    const first = await add(section('Second Vitals'))
    field(rootOf(first), 'Pulse').value = 999
    await panel.clonePanelConceptSet(first)
    const copy = panel.leftPanelConceptSet as ConceptSetSection
    expect([toSave(rootOf(copy)), allTemplates.map(each => panel.isLastClonedSection(each))]).toEqual([
      '',
      [false, true],
    ])
    expect([0, 1].map(index => panel.isClonedSection(index))).toEqual([false, true])
    panel.remove(copy)
    panel.remove(first)
    expect([[...allTemplates], panel.listed, [...first.observations], panel.validate().allow]).toEqual([
      [first],
      [],
      [],
      true,
    ])
    await add(first)
    expect([panel.leftPanelConceptSet, toSave(rootOf(first))]).toEqual([first, ''])
  })

  it('takes along what its rules object to', async () => {
    const { panel, section, add, errors } = await aPanel()
    const review = await add(section('Chronic Care Review'))
    const root = rootOf(review) as SavedNode
    const weeks = field(root, 'Weeks to Next Review')
    field(root, 'Illness Control').value = answer('Not Controlled')
    weeks.value = 12
    review.form?.observationUpdated(weeks, root)
    expect(errors()).toEqual(['An illness that is not controlled is reviewed within 4 weeks'])
    panel.remove(review)
    expect(errors()).toEqual([])
  })

  it('removes nothing that was saved, even when it has been cleared', async () => {
    const { panel, section, add } = await aPanel()
    const nutrition = await add(section('Nutrition', [saved('Nutrition', [saved('Weight', 50)])]))
    field(rootOf(nutrition), 'Weight').value = ''
    panel.remove(nutrition)
    expect([panel.canRemove(nutrition), toSave(rootOf(nutrition))]).toEqual([false, '-Weight'])
  })

  it('has the scripts of a data-defined form reckon from the day that is recorded', async () => {
    const { add, consultation, dataForm } = await aPanel()
    const day = 86_400_000
    const ago = (days: number) => new Date(Date.now() - days * day)
    consultation.encounterDateTime = ago(21).getTime()
    const card = await add(dataForm('Pregnancy Card'))
    const { data, form } = card.component?.getState() ?? {}
    const lastPeriod = data?.children?.find(({ control }) => control?.concept?.name === 'Last Menstrual Period')
    form?.onValueChanged(lastPeriod?.key ?? '', {
      value: ago(21 + 71)
        .toISOString()
        .slice(0, 10),
    })
    const weeks = card.component?.getValue().observations.find(({ concept }) => concept?.name === 'Weeks of Pregnancy')
    expect(weeks?.value).toBe(10)
  })

  it('marks a closed data-defined form until it is corrected, and forgets a removed one', async () => {
    const { panel, section, triage, add } = await aPanel()
    const form = await add(triage())
    enter(form, 9999)
    const vitals = await add(section('Vitals'))
    expect([form.isValid, form.component?.getValue().errors?.length]).toEqual([false, 1])
    await panel.showLeftPanelConceptSet(form)
    enter(form, 80)
    await panel.showLeftPanelConceptSet(vitals)
    expect([form.isValid, form.hasSomeValue()]).toEqual([true, true])
    panel.remove(form)
    expect([form.component, form.observations, form.isAdded]).toEqual([undefined, [], false])
  })
})

it('the panel has the server work out values and drugs, and asks its open form for earlier values', async () => {
  const { panel, section, add, consultation, device, page } = await aPanel()
  const nutrition = await add(section('Nutrition'))
  consultation.preSaveHandler.register('collect', () =>
    Object.assign(consultation, { observations: nutrition.observations }),
  )
  field(rootOf(nutrition), 'Height').value = '200'
  const members = [saved('Height', 200), saved('Weight', null), saved('BMI', 20)]
  const drugOrders = [{ drugNonCoded: 'Food supplement', dosingInstructions: { asNeeded: true } }]
  const body = { encounterModifierObservations: [saved('Nutrition', members)], drugOrders }
  device.server.faults.add({ request: 'POST *modifier', status: 200, body })
  await panel.computeField(nutrition)
  expect(toSave(rootOf(nutrition))).toBe('+Height=200, +BMI=20')
  const lines = consultation.newlyAddedTreatments.map(line => [line.getDrugOrderName(), line.getDescription()])
  expect([lines, consultation.isEdited]).toEqual([[['Food supplement', 'MEDICATION_AS_NEEDED']], true])
  Object.assign(page.conceptSetUiConfigService.getConfig(), { Nutrition: { showPreviousButton: true } })
  expect(['Nutrition', 'Vitals'].map(name => panel.showPreviousButton(name))).toEqual([true, false])
  const asked = vi.fn()
  page.pageEvents.on('event:showPrevious', asked)
  panel.showPrevious('Nutrition')
  expect(asked).toHaveBeenCalledExactlyOnceWith('Nutrition')
})

describe('the validation of several sections', () => {
  it('may be given by a host to the one open section, and opens what is loaded when it refuses', async () => {
    const { section } = await aPanel()
    const [vitals, nutrition] = [section('Vitals'), section('Nutrition', [saved('Nutrition', [saved('Weight', 50)])])]
    const handler = new ConceptSetGroupPanelViewValidationHandler([vitals, nutrition])
    const refusal = { allow: false, errorMessage: 'Not yet' }
    handler.add(() => refusal)
    expect(handler.validate().allow).toBe(true)
    nutrition.hide()
    vitals.klass = 'active'
    handler.add(() => refusal)
    expect([handler.validate(), vitals.isValid, vitals.isOpen, nutrition.isOpen]).toEqual([refusal, false, false, true])
  })

  it('refuses forms that stand side by side together, with the first message of any', async () => {
    const { page, patient } = await aFormPage()
    const handler = new ConceptSetGroupValidationHandler([])
    for (const [conceptSetName, name, value] of [
      ['Vitals', 'Pain Score', 1],
      ['Nutrition', 'Weight', '5o'],
    ] as const) {
      const form = new ConceptSetForm(page, { conceptSetName, observations: [], patient })
      await form.start(handler)
      field(form.rootObservation, name).value = value
    }
    expect(handler.validate()).toEqual({ allow: false, errorMessage: 'OBS_REFUSED_NOT_A_NUMBER_KEY' })
    expect(page.contextChangeHandler.execute()).toEqual({ allow: true })
  })
})

it('names an element after a template', () => {
  expect(getNormalized("Mother's card (new)")).toBe('Mother_s_card_new_')
})
