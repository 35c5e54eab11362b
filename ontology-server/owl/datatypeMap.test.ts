/*
 * Tries written values against the datatype table, with texts that must fit and lookalikes that
 * must not.
 */
import { expect, test } from "vitest"
import { isValueOf } from "./datatypeMap.ts"
import { xsd } from "./vocabulary.ts"

// Both lists are split at single blanks, so no value in them can contain one.
test.each([
  ["integer", "+05 -7", "abc 1.0 5e3"],
  ["byte", "-128 127", "128 -129"],
  ["positiveInteger", "1", "0 -0"],
  ["double", "1 .5 1e-9 -INF NaN", "1,5 inf"],
  ["boolean", "true 0", "True yes"],
  ["date", "2020-02-29 2020-12-31Z -0044-03-15+01:00", "2021-02-29 2020-13-01 2020-1-1 2020-12-31T00:00:00"],
  ["dateTime", "2020-12-31T24:00:00 2020-12-31T23:59:59.5-05:00", "2020-12-31 2020-12-31T25:00:00"],
  ["dateTimeStamp", "2020-12-31T23:59:59Z", "2020-12-31T23:59:59"],
  ["gMonthDay", "--02-29", "--02-30 02-29"],
  ["gYearMonth", "2020-11-05:00", "2020-00"],
  ["duration", "P1Y2M3DT4H PT0.5S -P1D", "P P1YT 1Y"],
  ["base64Binary", "aGk= aGkh", "aGk"],
  ["language", "pt-BR", "english(US)"],
])("xsd:%s has the values %s, but not %s", (datatype, values, others) => {
  const isValue = (text: string) => isValueOf(xsd(datatype), text)
  // Comparing what is left over with an empty list makes a failure show the very texts that were
  // judged wrongly.
  expect(values.split(" ").filter(value => !isValue(value))).toEqual([])
  expect(others.split(" ").filter(isValue)).toEqual([])
})
