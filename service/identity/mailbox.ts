export type Mail = {
  to: string;
  channel: "email" | "sms";
  subject: string;
  text: string;
  code?: string;
  link?: string;
};
export type DeliveredMail = Mail & { at: string };

const kept = 500;

/**
 * Takes every mail and SMS: none leaves this machine. They are kept in memory only, since their
 * codes and links are stored nowhere in the clear.
 */
export class Mailbox {
  #mails: DeliveredMail[] = [];
  readonly #print: (line: string) => void;

  /** `print` hears of each in one line. */
  constructor(print: (line: string) => void) {
    this.#print = print;
  }

  deliver(mail: Mail, now: number): void {
    this.#mails = [{ ...mail, at: new Date(now).toISOString() }, ...this.#mails].slice(0, kept);
    const parts = [`${mail.to}: ${mail.subject}`, mail.code, mail.link];
    this.#print(`✉ ${parts.filter(Boolean).join(" · ").replace(/\s+/g, " ")}`);
  }

  /** The newest first; everybody's without an address. */
  list(to = ""): DeliveredMail[] {
    const address = to.trim().toLowerCase();
    return this.#mails.filter((mail) => !address || mail.to.toLowerCase() === address);
  }
}
