/*
 * Plays a turn at the clinic through the screens, from the launcher and back to it. For each
 * patient it opens the consultation, saves a few sets of entries and then leaves, at times with
 * entries still unsaved. The turn's dice make the choices, and turn.save is given the entries
 * together with the action that saves them.
 */
import { expectPatient, expectPatientList, openPatient } from '../../clinicalSteps'
import { backToDashboard, openConsultation, pressSave, save } from '../../consultation/steps'
import { press } from '../../roles'
import { expectLauncher } from '../../steps'
import { diagnosis, drugs, tests, values } from './entries'
import type { Turn } from './turn'

export async function workInClinic(turn: Turn): Promise<void> {
  const { dice, page } = turn
  await page.getByRole('link', { name: 'Clinical' }).click()
  const seen: string[] = []
  for (let left = dice.number(2, 3); left > 0; left--) {
    const before = seen.at(-1)
    const patient = turn.patientOtherThan(before)
    // For patients A, B, A the third pass finds A in seen: it leaves B by switching straight to A,
    // and so skips the list and the search.
    const isRecent = seen.includes(patient)
    if (before) await leave(turn, before, isRecent ? patient : undefined)
    if (!isRecent) await expectPatientList(page)
    await (isRecent ? expectPatient : openPatient)(page, turn.searchFor(patient).text)
    seen.push(patient)
    await consult(turn, patient)
  }
  await leave(turn, seen.at(-1) ?? '')
  await expectPatientList(page)
  await page.getByRole('link', { name: 'Home' }).click()
  await expectLauncher(page)
}

/** Something on at least one of the boards. */
function enter(turn: Turn, patient: string) {
  const { dice } = turn
  return turn.enter(patient, change => {
    const boards = [dice.pick(values), diagnosis(change), dice.pick(tests), dice.pick(drugs)]
    // One entry is kept whatever the dice say, so the result is never empty; each of the other
    // three stays with a chance of 0.45.
    const sure = dice.pick(boards)
    return boards.filter(entry => entry === sure || dice.chance(0.45))
  })
}

/** The consultation stays open between its saves, and knows nothing of the pushes meanwhile. */
async function consult(turn: Turn, patient: string): Promise<void> {
  const { dice, page } = turn
  await openConsultation(page)
  for (let left = dice.number(1, 3); left > 0; left--) {
    const changes = await enter(turn, patient)
    await save(page, () => turn.save(patient, changes, () => pressSave(page)))
  }
}

/**
 * To the next patient's dashboard or the list. Leaving asks what becomes of the latest entries. Those that are given up
 * must turn up nowhere.
 */
async function leave(turn: Turn, patient: string, next?: string): Promise<void> {
  const { dice, page } = turn
  const changes = dice.chance(0.6) ? await enter(turn, patient) : []
  await (next ? switchTo(turn, next) : goToList(turn))
  // Filtered by its button, because the dialog for choosing another patient has the same role.
  const question = page.getByRole('dialog').filter({ hasText: "Don't save" })
  if (changes.length > 0 && dice.chance(0.5)) return turn.save(patient, changes, () => press(question, 'Save'))
  // With nothing to lose the way is free.
  const heading = page.getByRole('banner').getByRole('heading', { level: 1 })
  const arrival = next ? heading.filter({ hasText: turn.searchFor(next).text }) : page.locator('#patientIdentifier')
  await question.or(arrival).waitFor()
  // After typing, the question is expected and answered without a look. With nothing typed it is
  // answered only if it is there.
  if (changes.length > 0 || (await question.isVisible())) await press(question, "Don't save")
}

async function goToList({ page }: Turn): Promise<void> {
  await backToDashboard(page)
  await page.locator('#patients-link').click()
}

async function switchTo({ page }: Turn, patient: string): Promise<void> {
  await press(page, 'Another patient')
  await page.getByRole('dialog').locator(`a[href*="${patient}"]`).click()
}
