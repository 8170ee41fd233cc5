/*
 * Names the sample patients and writes them into a hospital on request. Defining a case stores
 * only the person and the function that writes the past; nothing is filed until addCases runs.
 */
import type { Hospital } from '../hospital'
import { Chart, type Person, uuidOfCase } from './chart'
import { writeChild } from './child'
import { writeInpatient } from './inpatient'
import { writeLongTerm } from './longTerm'
import { writeTreated } from './treated'
import { writeTuberculosis } from './tuberculosis'

/**
 * The uuid is worked out as the chart does it, so a test can address the patient without a chart.
 * Identifiers must therefore differ between cases.
 */
const aCase = (person: Person, about: string, write: (chart: Chart) => void) => ({
  person,
  about,
  write,
  uuid: uuidOfCase(person),
})

/** Patients whose records have something for every part of the dashboard. */
export const cases = {
  child: aCase(
    { givenName: 'Sanu', familyName: 'Bohara', gender: 'F', identifier: 'ZAN100001', ageInDays: 735 },
    'a child, weighed since birth',
    writeChild,
  ),
  inpatient: aCase(
    { givenName: 'Dambar', familyName: 'Khatri', gender: 'M', identifier: 'ZAN100002', ageInDays: 17_300 },
    'admitted, with X-rays',
    writeInpatient,
  ),
  longTerm: aCase(
    { givenName: 'Phulmaya', familyName: 'Sunar', gender: 'F', identifier: 'ZAN100003', ageInDays: 21_400 },
    'in long-term care',
    writeLongTerm,
  ),
  tuberculosis: aCase(
    { givenName: 'Birkha', familyName: 'Damai', gender: 'M', identifier: 'ZAN100004', ageInDays: 12_900 },
    'treated for tuberculosis, here today',
    writeTuberculosis,
  ),
  treated: aCase(
    { givenName: 'Harka', familyName: 'Tamata', gender: 'M', identifier: 'ZAN100005', ageInDays: 23_500 },
    'on several long-term drugs',
    writeTreated,
  ),
}

/** Their past ends today, so that some of their drugs are still taken. */
export function addCases(hospital: Hospital, wanted = Object.values(cases)): void {
  // Making the chart registers the patient, which has to happen before the past is written.
  // Patients are filed in the order of the list.
  for (const { person, write } of wanted) write(new Chart(hospital, person))
}
