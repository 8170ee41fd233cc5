// Questions a temperature above 43; 43 itself, or no value, passes.
Zanvik.ConceptSet.FormConditions.rules = {
  Temperature: (_formName, values) => (values.Temperature > 43 ? { error: 'Is this temperature in °C?' } : {}),
}
