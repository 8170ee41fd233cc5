// Which fields of a form depend on others. Each rule bears the name of the concept whose change it follows.
const posture = (_formName, values) =>
  values.Systolic || values.Diastolic ? { enable: ['Posture'] } : { disable: ['Posture'] }

Zanvik.ConceptSet.FormConditions.rules = {
  Systolic: posture,
  Diastolic: posture,
  'Iron Tablets Given': (_formName, values) =>
    values['Iron Tablets Given'] ? { show: ['Iron Tablets'] } : { hide: ['Iron Tablets'] },
  'Medication Stop Reason': (_drugOrder, reason) => reason === 'Side effects' || reason === 'Allergic reaction',
}
