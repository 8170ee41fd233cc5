/** Names and limits that the whole library shares. */
export const Constants = {
  Grid: { defaultRowWidth: 1, minColumns: 1, minRows: 4 },
  zanvik: 'Zanvik',
  validations: {
    mandatory: 'mandatory',
    allowDecimal: 'allowDecimal',
    allowRange: 'allowRange',
    minMaxRange: 'minMaxRange',
    allowFutureDates: 'allowFutureDates',
  },
  errorTypes: { warning: 'warning', error: 'error' },
  messageType: { success: 'success', error: 'error' },
  errorMessage: { fileTypeNotSupported: 'File Type not supported' },
  toastTimeout: 4000,
} as const
