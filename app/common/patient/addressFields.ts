/** Newer servers have more of the numbered fields. */
const FIELDS =
  /^(address\d+|cityVillage|countyDistrict|stateProvince|country|postalCode|latitude|longitude|neighborhoodCell|townshipDivision|subregion|region)$/

export const isAddressField = (name: string): boolean => FIELDS.test(name)
