/*
 * Shows a record's teams as joined names, or on a form as rows with buttons for the primary team,
 * additional rights and removal. The button handlers read the list from the model, build a new one
 * and set it back, so the model holds the only copy of the teams. Changes to a team's flags are
 * drawn on the existing buttons, while added and removed teams go through an ordinary change of
 * the model.
 */
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldOptions } from '../../framework/components/field';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isOn } from '../../framework/utils/is-on';
import { getIconClass } from '../../ui/template-helpers/module-icon';
import { pickSeveral } from '../base/pick-several';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import { addTeams, getTeamName, isTeam, readTeams, sortTeams, type TeamEntry } from './teams';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    teamset: typeof TeamsetField;
  }
}

/** The teams that may see the record. */
export class TeamsetField extends TarvoField {
  static override listText?: ListText = joinTeams;
  override cacheDisabled = true;
  /** Some teams of the record can have additional rights. */
  isTBAEnabled = false;

  /**
   * `own` is spread last, so its handler for a selector replaces the one listed here.
   */
  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .primary-btn': this.onPrimaryClick,
      'click .selected-btn': this.onSelectedClick,
      'click .remove-btn': this.onRemoveClick,
      'click .field': this.onClick,
      ...own,
    });
  }

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    this.isTBAEnabled = this.isTeamBasedAclEnabledForModule(this.module ?? '');
  }

  isTeamBasedAclEnabledForModule(module: string): boolean {
    const { enabled, unsupportedModules } = app.config.teamBasedAcl;
    // Configuration, server and metadata must all agree. If `unsupportedModules` holds 'Users',
    // `isExcluded` is true for 'Users' and the result is false, without reading the server's
    // support or the metadata.
    const isExcluded = !enabled || unsupportedModules.includes(module);
    const isSupported = !isExcluded && app.supportedFeatures.teamBasedAclServerSupport;
    return isSupported && Boolean(app.metadata.getModule(module, 'isTBAEnabled'));
  }

  /** Returns each team on a form, and their names elsewhere. */
  override format(value: unknown): unknown {
    if (!this.isInput) return joinTeams(value);
    // The sorted list is only for display, and the model keeps its own order. The flags are left
    // out here, which is why `#markButtons` takes them from the model.
    return sortTeams(readTeams(value)).map((team) => ({ id: team.id, name: getTeamName(team) }));
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#markButtons();
  }

  /** Marks the primary team and the teams with additional rights. */
  #markButtons(): void {
    for (const { id, primary, selected } of readTeams(this.model?.get(this.name))) {
      const $buttons = this.$(`[team-id="${CSS.escape(String(id))}"]`);
      markButton($buttons.filter('.primary-btn'), isOn(primary), 'teamsetPrimary', 'teamsetSecondary');
      markButton($buttons.filter('.selected-btn'), isOn(selected), 'unlock', 'lock');
    }
  }

  async onClick(event: JQuery.TriggeredEvent): Promise<void> {
    if (event.isDefaultPrevented() || this.isDisabled()) return;
    await pickSeveral(this, {
      module: 'Teams',
      title: app.lang.get('LBL_MOBILE_SELECT_TEAMS'),
      listItemTpl: 'list-item-teamset',
    });
  }

  override enterChosen(records: TarvoBean[]): void {
    // Only the id and the name parts are copied, so a newly added team starts without flags. With
    // teams 1 and 2 stored, choosing 2 and 3 gives 3, 1, 2, and team 2 keeps its flags.
    const chosen = records.map(({ attributes: { id, name, name_2 } }) => ({ id, name, name_2 }));
    this.model.set(this.name, addTeams(readTeams(this.model.get(this.name)), chosen));
  }

  onPrimaryClick({ currentTarget }: JQuery.TriggeredEvent): false {
    const chosen = currentTarget.getAttribute('team-id');
    // Writes the flag on every team, so the previous primary team loses it in the same change.
    // Clicking the team that is already primary leaves it primary.
    return this.#change((team) => ({ ...team, primary: isTeam(team, chosen) }));
  }

  onSelectedClick({ currentTarget }: JQuery.TriggeredEvent): false {
    const chosen = currentTarget.getAttribute('team-id');
    return this.#change((team) =>
      isTeam(team, chosen) ? { ...team, selected: !isOn(team.selected) } : team,
    );
  }

  /** Keeps the order of the teams on the screen while the user edits them. */
  #change(change: (team: TeamEntry) => TeamEntry): false {
    const teams = readTeams(this.model.get(this.name)).map(change);
    // A render would sort again and move a new primary team to the top. As this view is exempt
    // from rendering, the buttons must be marked by hand afterwards.
    this.model.set(this.name, teams, { disableRenderForContext: this.view });
    this.#markButtons();
    // jQuery takes false as a request to stop the event, so the click doesn't reach `.field` and
    // open the selection of teams.
    return false;
  }

  onRemoveClick({ currentTarget }: JQuery.TriggeredEvent): false {
    const removed = currentTarget.getAttribute('team-id');
    const teams = readTeams(this.model.get(this.name));
    this.model.set(
      this.name,
      teams.filter((team) => !isTeam(team, removed)),
    );
    return false;
  }
}

function joinTeams(value: unknown): string {
  return sortTeams(readTeams(value)).map(getTeamName).join(', ');
}

function markButton($button: JQuery, isActive: boolean, iconOn: string, iconOff: string): void {
  const [on = '', off = ''] = [iconOn, iconOff].map((icon) => getIconClass(`edit.${icon}`));
  $button.toggleClass('active', isActive).attr('aria-pressed', String(isActive));
  // Both icons are removed first, so repeated calls leave exactly one of them.
  $button
    .find('.icondefault')
    .removeClass([on, off])
    .addClass(isActive ? on : off);
}
