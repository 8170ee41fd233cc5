export const RIGHT_TO_LEFT = 'نور'

/** Texts that markup, a template, SQL or an address could mistake for their own. */
const awkward = (text: string) => `${text} <b>&amp;</b> {{7*7}} {% x %} "it's" a_b 5% ${RIGHT_TO_LEFT}`

/** What is typed about the woman of the journey. */
export const typed = {
  givenName: `<i>Tara</i>%`,
  familyName: awkward("O'NEIL McKay"),
  fatherName: awkward('Mohan'),
  village: awkward('Hamlet'),
  note: awkward('Swollen hand'),
  diagnosis: awkward('Bee sting'),
  drug: awkward('Ginger tea'),
}

export const fullName = `${typed.givenName} ${typed.familyName}`
