/** The oldest ones that Ulmera is built for; the README names them. Styles get the prefixes they want. */
export const browsers = ["chrome111", "firefox128", "safari16.4"];
