/** Operators with their values: {"$gte": "2026-01-01", "$lte": "2026-01-31"}. All of them must match. */
export type Operators = { [operator: string]: unknown };

/** Conditions on the record's fields. With a plain value, the field must be equal to it. */
export type FieldClause = { [field: string]: Operators | string | number };

/** Matches if all clauses match, or if at least one does. */
export type JoinedClause = { $and: FilterClause[] } | { $or: FilterClause[] };

/** A condition in the filter language, which both the server and the device's database support. */
export type FilterClause = FieldClause | JoinedClause;
