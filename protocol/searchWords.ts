/** How searches compare what people type with names and texts. */

/**
 * A text as lists of names are searched: the case of letters does not count, nor how a letter with an accent is stored, and
 * the Turkish İ is an i.
 */
export function searchKey(text: string): string {
  const key = text.toLowerCase()
  // Nearly no text has letters that can be stored in several ways.
  return severalForms.test(key) ? key.normalize("NFC").replaceAll("i\u0307", "i") : key
}

/** Whether a text has the typed words in it. */
export function hasWords(text: string, words: string): boolean {
  return findsWords(words)(text)
}

/** The same for many texts. */
export function findsWords(words: string): (text: string) => boolean {
  const keys = [words, idInIris(words) ?? words].map(searchKey)
  return text => {
    const key = searchKey(text)
    return keys.some(searched => key.includes(searched))
  }
}

/** People write the id "CL:0000499" where IRIs hold "CL_0000499"; undefined for what cannot be one. */
export function idInIris(text: string): string | undefined {
  return /^[a-z][\w.-]*:[\w.-]*$/i.test(text) ? text.replace(":", "_") : undefined
}

const severalForms = /[\u0300-\uffff]/

/** No regular expression takes much more. */
const longestWords = 2_000

/** Finds the same in texts as they stand. `between` may come between any two letters. Whatever is longer than a text can be is found nowhere. */
export function searchPattern(words: string, isCaseSensitive: boolean, between = ""): RegExp {
  if (words.length > longestWords) return /(?!)/g
  const letters = [...words.normalize("NFC")].map(letter => formsOf(letter, isCaseSensitive))
  return new RegExp(letters.join(between), isCaseSensitive ? "gu" : "giu")
}

/** All ways in which texts store a letter: as one sign, or with all or some of its accents behind it. */
function formsOf(letter: string, isCaseSensitive: boolean): string {
  // Regular expressions take no other letter for it.
  if (!isCaseSensitive && /^[iİ]$/i.test(letter)) return "(?:i\\u0307?|İ)"
  const signs = [...letter.normalize("NFD")]
  if (signs.length === 1) return escapeRegExp(letter)
  const forms = signs.map((_, index) => {
    const [composed, apart] = [signs.slice(0, index + 1), signs.slice(index + 1)]
    return composed.join("").normalize("NFC") + apart.join("")
  })
  return `(?:${forms.join("|")})`
}

/** Makes a pattern that finds the text as it stands. */
export function escapeRegExp(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&")
}
