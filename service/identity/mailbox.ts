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
  /** Hears of each in one line, for those who try the service out. */
  print: (line: string) => void = () => {};

  deliver(mail: Mail, now: number): void {
    this.#mails = [{ ...mail, at: new Date(now).toISOString() }, ...this.#mails].slice(0, kept);
    const parts = [`${mail.to}: ${mail.subject}`, mail.code, mail.link];
    this.print(`✉ ${parts.filter(Boolean).join(" · ").replace(/\s+/g, " ")}`);
  }

  /** The newest first; everybody's without an address. */
  list(to = ""): DeliveredMail[] {
    const address = to.trim().toLowerCase();
    return this.#mails.filter((mail) => !address || mail.to.toLowerCase() === address);
  }
}
