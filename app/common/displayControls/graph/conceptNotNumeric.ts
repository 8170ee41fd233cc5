/** What the author of a graph's settings reads, with the concept and the place put in. */
export const CONCEPT_NOT_NUMERIC = "Concept ':conceptName''s datatype is not Numeric. At :placeErrorAccurred."
