// Which fields of a form depend on others. Each rule bears the name of the concept whose change it follows.
const posture = (_formName, values) =>
  values.Systolic || values.Diastolic ? { enable: ['Posture'] } : { disable: ['Posture'] }

const asksFor = (question, field) => (_formName, values) => (values[question] ? { show: [field] } : { hide: [field] })

Zanvik.ConceptSet.FormConditions.rules = {
  'Systolic Data': posture,
  'Diastolic Data': posture,
  'Iron Tablets Given': asksFor('Iron Tablets Given', 'Iron Tablets'),
  'Ulcer Infected': asksFor('Ulcer Infected', 'Ulcer Signs'),
  'Weeks to Next Review': (_formName, values) =>
    values['Illness Control'] === 'Not Controlled' && values['Weeks to Next Review'] > 4
      ? { error: 'An illness that is not controlled is reviewed within 4 weeks' }
      : {},
  'Medication Stop Reason': (_drugOrder, reason) => reason === 'Side effects' || reason === 'Allergic reaction',
}
