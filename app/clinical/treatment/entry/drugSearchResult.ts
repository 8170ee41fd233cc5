import type { DrugRecord } from '../../../common/strategies/shared/drugService'
import { holds } from '../../../common/util/text/text'

export interface DrugItem {
  readonly value: string
  readonly label: string
  readonly foundBy: string
  readonly drug: DrugRecord
}

function create(drug: DrugRecord, synonym?: string): DrugItem {
  const value = drug.dosageForm ? `${drug.name} (${drug.dosageForm.display})` : drug.name
  return { value, label: synonym ? `${synonym} => ${value}` : value, foundBy: synonym ?? drug.name, drug }
}

/** A drug is offered under its own name when that holds the text, else under each other name that does. */
function getAllMatchingSynonyms(drug: DrugRecord, searchString: string): DrugItem[] {
  const [own, matches] = [create(drug), (name: string) => holds(name, searchString)]
  if (matches(own.value)) return [own]
  const names = new Set(drug.concept?.names?.map(({ name }) => name))
  return [...names]
    .filter(matches)
    .sort()
    .map(synonym => create(drug, synonym))
}

export const DrugSearchResult = { create, getAllMatchingSynonyms }
