// Limits the age, and lets it decide on "living": 14 hides it, 15 shows it.
Zanvik.Registration.customValidator = {
  'age.years': {
    method: (_field, value) => value < 110,
    errorMessage: 'Nobody here is older than 110.',
  },
}

Zanvik.Registration.AttributesConditions.rules = {
  age: patient => (patient.age.years < 15 ? { hide: ['living'] } : { show: ['living'] }),
}
