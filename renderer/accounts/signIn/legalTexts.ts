/** What people agree to when they sign up. Whoever runs a server of their own puts their wording here. */
export interface LegalText {
  /**
   * Names the whole text; the sections have titles of their own.
   */
  readonly title: string
  /**
   * Free wording, not a date to be parsed: the terms hold a phrase here and the privacy policy a
   * written-out day. Code that compares or formats it as a date would fail on the phrase.
   */
  readonly effectiveDate: string
  /**
   * The order here is the order of the numbering. Titles carry no number themselves, yet the
   * sign-up test expects headings such as "1. Acceptance of Terms" and "10. Contact", so a section
   * added before the last one moves every later number.
   */
  readonly sections: readonly {
    /**
     * Written without a number, since one is put before it on screen; a number typed here would
     * appear twice.
     */
    readonly title: string
    /**
     * An entry is either a single paragraph or an object with a `list` of them, told apart by
     * whether `list` is there. Both kinds can alternate within a section. A list holds paragraphs
     * only, so lists can't be nested.
     */
    readonly content: readonly (LegalParagraph | { readonly list: readonly LegalParagraph[] })[]
  }[]
}

/**
 * Used both for a paragraph that stands alone and for an item of a list. Only `text` is required.
 */
export interface LegalParagraph {
  /** Opens the paragraph, in bold. */
  readonly label?: string
  /**
   * Has to read on from the label and into the address where these are given. After the label
   * "Content" it therefore starts in lower case, and before an address it ends without a full
   * stop, as in "Questions about your data go to".
   */
  readonly text: string
  /** An e-mail address at its end. */
  readonly address?: string
}

/**
 * Put into the texts below when the module loads, so a change here reaches both documents at once.
 * A few sentences say "the service" instead and don't follow it.
 */
const productName = "Kelvarin Studio"
/**
 * Stands in the terms as the other party to the agreement and in the privacy policy as the one
 * responsible for the data, so changing it changes who is named in both roles.
 */
const makerName = "The Pallwick Institute"
/**
 * Kept apart from the date of the privacy policy, so either document can change without the other
 * seeming to have changed too.
 */
const termsEffectiveDate = "To be announced"
/**
 * Written by hand: editing the policy below doesn't move it.
 */
const privacyEffectiveDate = "September 15, 2026"
/** Set both when the page is built. */
const legalContactEmail = import.meta.env.VITE_LEGAL_CONTACT_EMAIL || "legal@kelvarin.example"
/**
 * With `||` instead of `??`, a variable that is set but empty also gives the fallback, so the
 * sentences that end in this address don't break off. Vite puts the value in during the build, so
 * a new address needs a new build. The policy uses it twice, under "Your Rights" and under
 * "Contact Us".
 */
const privacyContactEmail = import.meta.env.VITE_PRIVACY_CONTACT_EMAIL || "privacy@kelvarin.example"

/**
 * Ten sections of one paragraph each, without lists; only the last has an address. The sign-up
 * test opens this text and looks for its first and its tenth heading, so renaming or moving either
 * of them means changing that test as well.
 */
export const termsAndConditions: LegalText = {
  title: "Terms and Conditions",
  effectiveDate: termsEffectiveDate,
  sections: [
    {
      title: "Acceptance of Terms",
      content: [
        {
          text: `By creating an account or using ${productName}, you accept these terms, which are an agreement between you and ${makerName}. If you do not accept them, please do not use the service.`,
        },
      ],
    },
    {
      title: "Description of Service",
      content: [
        {
          text: `${productName} is an editor for ontologies. You can create, store, edit and share them, alone or with other people.`,
        },
      ],
    },
    {
      title: "User Accounts",
      content: [
        {
          text: "Give an e-mail address at which you can be reached, keep your password to yourself, and tell us when you think that somebody else has used your account. You answer for what is done with it.",
        },
      ],
    },
    {
      title: "Acceptable Use",
      content: [
        {
          text: `Do not use ${productName} to break the law, to harm other people or their data, or to get at things that were not shared with you.`,
        },
      ],
    },
    {
      title: "Intellectual Property",
      content: [
        {
          text: `Your ontologies stay yours. ${makerName} holds the rights in ${productName} itself, and using it gives you none of them. You allow ${makerName} to store and process your content as far as the service needs it.`,
        },
      ],
    },
    {
      title: "Open Source Components",
      content: [
        { text: `${productName} contains open source software, which stands under licences of its own.` },
      ],
    },
    {
      title: "Disclaimer of Warranties",
      content: [
        {
          text: `${productName} is provided as it is. As far as the law allows, nothing is promised about its availability, its freedom from faults, or its fitness for a purpose.`,
        },
      ],
    },
    {
      title: "Limitation of Liability",
      content: [
        {
          text: `As far as the law allows, ${makerName} is not liable for indirect damage or for lost data that arises from the use of ${productName}. Keep copies of what matters to you.`,
        },
      ],
    },
    {
      title: "Changes to Terms",
      content: [
        {
          text: "These terms may change. We announce important changes before they apply; whoever goes on using the service then accepts them.",
        },
      ],
    },
    {
      title: "Contact",
      content: [{ text: "Questions about these terms go to", address: legalContactEmail }],
    },
  ],
}

/**
 * Unlike the terms, this text mixes paragraphs and lists. In the section on the several forms of
 * the application, the list stands between paragraphs, and its place in `content` decides where it
 * appears. Many sentences describe what the program does, such as where ontologies lie, what
 * signing out removes and what local storage holds. Whoever changes that behaviour has to change
 * the wording here too, since nothing in the code ties the two together.
 */
export const privacyPolicy: LegalText = {
  title: "Privacy Policy",
  effectiveDate: privacyEffectiveDate,
  sections: [
    {
      title: "Who We Are",
      content: [{ text: `${makerName} runs ${productName} and is responsible for the data described here.` }],
    },
    {
      title: "Information We Collect",
      content: [
        {
          list: [
            {
              label: "Account data",
              text: "your user name, your e-mail address and a protected form of your password.",
            },
            { label: "Content", text: "the ontologies, files and comments that you store." },
            { label: "Activity", text: "who changed what and when, so that changes can be undone." },
            { label: "Technical data", text: "what is needed to answer requests and to find faults." },
          ],
        },
      ],
    },
    {
      title: "The Desktop Application, VS Code Extension, and Web Application",
      content: [
        { text: `${productName} comes in several forms, which differ in where your data lies.` },
        {
          list: [
            {
              label: "Desktop application",
              text: "your ontologies stay on your computer unless you share them.",
            },
            {
              label: "VS Code extension and web application",
              text: "your ontologies lie on the server that you sign in to.",
            },
          ],
        },
        { text: "An organisation can run the server itself. It then decides about the data on it." },
        { text: "Signing out removes your session from the browser or the code editor." },
      ],
    },
    {
      title: "How We Use Your Information",
      content: [
        {
          list: [
            { text: `To provide ${productName} and to keep your work safe.` },
            { text: "To show people who work together what the others do." },
            { text: "To write to you about your account and your invitations." },
            { text: "To find faults and to prevent abuse." },
          ],
        },
      ],
    },
    {
      title: "Data Sharing",
      content: [
        { text: "We do not sell your data." },
        {
          text: "Members of a workspace or project see its content, your name and your e-mail address. Others receive data only where they run a part of the service for us or where the law demands it.",
        },
      ],
    },
    {
      title: "Ontology Data",
      content: [
        { text: "Your ontologies are used only to store, show and process them for you." },
        { text: "You decide who else can open them, and you can export them at any time." },
      ],
    },
    {
      title: "Data Retention",
      content: [
        { text: "We keep your data as long as you have an account." },
        {
          text: "Deleting the account removes it with everything that you alone own. Copies made for safety are overwritten later.",
        },
      ],
    },
    {
      title: "Security",
      content: [
        {
          text: "Passwords are stored so that nobody can read them, and access is checked with every request. No system is perfectly safe; please tell us about weaknesses.",
        },
      ],
    },
    {
      title: "Your Rights",
      content: [
        { text: "You can ask which data about you is stored, and have it corrected or deleted." },
        {
          text: "You can object to its use, and you can complain to the authority for data protection where you live.",
        },
        { text: "For all this, write to", address: privacyContactEmail },
      ],
    },
    {
      title: "Cookies and Local Storage",
      content: [
        {
          text: `${productName} keeps your session and your settings in the browser's local storage. It sets no cookies for advertising.`,
        },
      ],
    },
    {
      title: "Governing Law",
      content: [
        { text: "The law of the place where we are established applies, as far as yours allows it." },
      ],
    },
    {
      title: "Changes to This Policy",
      content: [{ text: "We announce important changes here before they apply." }],
    },
    {
      title: "Contact Us",
      content: [{ text: "Questions about your data go to", address: privacyContactEmail }],
    },
  ],
}
