/*
 * Gives datatypes the record shape of listed entities, without children.
 */
import type { ListedEntity } from "./entityRecord.ts"

export type DatatypeItem = ListedEntity
