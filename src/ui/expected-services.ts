import type { ComponentClass } from '../framework/components/component-classes';
import type { TarvoBean } from '../framework/records/tarvo-bean';

export interface Dashboards {
  DashletView: ComponentClass;
  registerDashlet(type: string, dashletClass: ComponentClass): void;
}

/** Writes mails to the people behind records. */
export interface EmailParticipants {
  /** Opens a mail to one of the record's addresses, which count from the primary one. */
  sendEmailAction(record: TarvoBean, options: { emailIndex: number }): void;
}

declare module '../framework/app' {
  interface Services {
    emailParticipants?: EmailParticipants;
  }
}

declare module '../framework/expected-services' {
  interface TarvoServices {
    dashboards?: Dashboards;
  }
}
