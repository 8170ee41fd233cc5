// Checks of the patient form before it is saved. Each bears the name of the field that it looks at.
Zanvik.Registration.customValidator = {
  'age.days': { method: (_name, value) => value >= 0, errorMessage: 'REGISTRATION_AGE_ERROR_KEY' },
  phoneNumber: { method: (_name, value) => value.length > 6, errorMessage: 'REGISTRATION_TELEPHONE_NUMBER_ERROR_KEY' },
  caste: {
    method: (_name, value) => /^[\p{L}\p{M}\d_ '-]*$/u.test(value),
    errorMessage: 'REGISTRATION_CASTE_TEXT_ERROR_KEY',
  },
}

// Which sections of the form are for whom. Each rule bears the name of the field whose change asks it again.
Zanvik.Registration.AttributesConditions.rules = {
  belowPovertyLine: patient => (patient.belowPovertyLine ? { show: ['scheme'] } : { hide: ['scheme'] }),
}
