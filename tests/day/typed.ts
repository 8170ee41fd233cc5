export const RIGHT_TO_LEFT = 'نور'

/** Texts that markup, a template, SQL or an address could mistake for their own. */
const awkward = (text: string) => `${text} <b>&amp;</b> {{7*7}} {% x %} "it's" a_b 5% ${RIGHT_TO_LEFT}`

/** The same for names and attributes, which the server keeps to fifty characters. */
const awkwardName = (text: string) => `${text} <b>&amp;</b> {{7*7}} "it's" a_b ${RIGHT_TO_LEFT}`

/** What is typed about the woman of the journey. */
export const typed = {
  givenName: `<i>Tara</i>%`,
  familyName: awkwardName("O'NEIL McKay"),
  fatherName: awkwardName('Mohan'),
  village: awkwardName('Hamlet'),
  note: awkward('Swollen hand'),
  diagnosis: awkward('Bee sting'),
  drug: awkward('Ginger tea'),
}

export const fullName = `${typed.givenName} ${typed.familyName}`
