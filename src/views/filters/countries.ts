const COUNTRIES = `United States, United Arab Emirates, Albania, Armenia, Argentina, Austria, Australia, Azerbaijan,
Bosnia and Herzegovina, Belgium, Bulgaria, Bahrain, Bolivia, Brazil, Canada, Switzerland, Chile, China, Colombia,
Costa Rica, Czechia, Germany, Denmark, Dominican Republic, Algeria, Ecuador, Estonia, Spain, Egypt, Finland, France,
United Kingdom, Georgia, Greece, Guatemala, Hong Kong SAR, Honduras, Croatia, Hungary, Indonesia, Ireland, Israel,
India, Iraq, Iran, Iceland, Italy, Jordan, Japan, Kenya, Korea, Kuwait, Lebanon, Lithuania, Latvia, Luxembourg, Libya,
Morocco, North Macedonia, Malta, Malaysia, Mexico, Nicaragua, Netherlands, New Zealand, Norway, Oman, Panama, Peru,
Philippines, Poland, Pakistan, Puerto Rico, Portugal, Paraguay, Qatar, Romania, Russia, Saudi Arabia, Sweden, Singapore,
Slovakia, Slovenia, Serbia, El Salvador, Syria, Taiwan, Thailand, Tunisia, Turkey, Ukraine, Vietnam, Yemen, South Africa`;

/** The countries for postal code searches, keyed by name. */
export function getCountries(): Record<string, string> {
  return Object.fromEntries(COUNTRIES.split(/,\s+/).map((name) => [name, name]));
}
