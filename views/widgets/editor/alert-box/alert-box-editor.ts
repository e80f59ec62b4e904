/*
 * Keeps what is selected in the alert box and turns actions on alerts into reads and writes of the
 * widget settings. The state holds just a kind, an id and two marks for the list; variations,
 * paths and metadata are worked out from it at each access, so they follow both the selection and
 * the settings. Writes go through the editor passed in, and the variations have no second copy
 * here.
 */
import type { WidgetField, WidgetOption } from 'services/widgets/input-metadata';
import { API_NAME_MAP } from 'services/widgets/settings/alert-box/alert-kinds';
import { conditionData } from 'services/widgets/settings/alert-box/conditions';
import { type AlertVariation, newVariation } from 'services/widgets/settings/alert-box/variation';
import { isRecord } from 'util/records';
import { injectState, useModule } from 'views/store';
import { type Path, toList } from '../paths';
import type { WidgetSettingsModule } from '../widget-settings';

/**
 * Just the members used here, so a test can pass a plain object in place of the whole module.
 */
type Editor = Pick<WidgetSettingsModule, 'read' | 'write' | 'widgetData' | 'getMetadata'>;

export const defaultIdOf = (kind: string) => `default-${kind}`;

/** What a condition's operand begins with, where one of another kind makes no sense. */
function firstOperand({ type, options }: WidgetField): string | undefined {
  switch (type) {
    case 'frequency':
      return '3';
    case 'list':
      // Takes the first option, so a condition of type "list" must come with at least one.
      return (options as WidgetOption[])[0].value;
    case 'text':
      return '';
    default:
      return undefined;
  }
}

/** What is selected among the alerts and their variations, and what can be done with those. */
export class AlertBoxEditor {
  readonly state = injectState({
    selectedAlert: 'general',
    chosenId: '',
    editingName: null as string | null,
    addAlertMenuOpen: false,
  });

  constructor(private readonly editor: Editor) {}

  /** Those that the user's account has. */
  get alertTypes(): string[] {
    // A kind without a record in the settings is left out, and the order is that of the map.
    return Object.values(API_NAME_MAP).filter(kind => isRecord(this.editor.read(kind)));
  }

  get variations(): AlertVariation[] {
    return toList(this.editor.read(this.state.selectedAlert, 'variations'));
  }

  /** The default one where the chosen one is gone, as after a save that failed. */
  get selectedVariation(): AlertVariation | undefined {
    const { variations } = this;
    return variations.find(({ id }) => String(id) === this.state.chosenId) ?? variations[0];
  }

  get selectedId(): string {
    // With no variations at all the default id still stands in, so the paths below can be built
    // before there is anything to read.
    return String(this.selectedVariation?.id ?? defaultIdOf(this.state.selectedAlert));
  }

  get isDefault() {
    return this.selectedId === defaultIdOf(this.state.selectedAlert);
  }

  get variationPath(): Path {
    // A variation is addressed by its id and not by its index, so the path keeps its meaning when
    // another one is removed.
    return [this.state.selectedAlert, 'variations', this.selectedId];
  }

  get designPath(): Path {
    return [...this.variationPath, 'settings'];
  }

  /**
   * Turns groups such as { English: { amy: "Amy" } } into a select's groups: label "English" with
   * the option value "amy", label "Amy". Anything but a record gives an empty list.
   */
  get languages() {
    const { tts_languages: categories } = this.editor.widgetData;
    const sections = Object.entries(isRecord(categories) ? categories : {}).map(
      ([label, voices]) => ({
        label,
        options: Object.entries(voices ?? {}).map(([value, name]) => ({
          value,
          label: String(name),
        })),
      }),
    );
    // Puts "Legacy Voice" first. The others compare as equal, and since the sort is stable they
    // keep their order.
    const rank = ({ label }: { label: string }) => (label === 'Legacy Voice' ? 0 : 1);
    return sections.sort((one, other) => rank(one) - rank(other));
  }

  get metadata() {
    const condition = this.selectedVariation?.condition ?? null;
    return this.editor.getMetadata(this.state.selectedAlert, this.languages, condition);
  }

  selectAlertType(kind: string) {
    // Choosing the open kind again folds it: "bits" while "bits" is selected leads back to
    // "general". The chosen id moves along, since default ids differ by kind.
    const selectedAlert = kind === this.state.selectedAlert ? 'general' : kind;
    this.state.update({ selectedAlert, chosenId: defaultIdOf(selectedAlert) });
  }

  selectVariation(id: string) {
    this.state.setChosenId(id);
  }

  toggleAddAlertMenu() {
    this.state.setAddAlertMenuOpen(!this.state.addAlertMenuOpen);
  }

  addAlert(kind: string) {
    const variation = newVariation(kind);
    // The kind is selected before the write because `variations` reads the list of the selected
    // kind. In the other order the new list would be built from the variations of the kind
    // selected before.
    this.state.update({ selectedAlert: kind, addAlertMenuOpen: false });
    this.editor.write([kind, 'variations'], [...this.variations, variation]);
    this.editName(variation.id);
  }

  removeVariation(id: string) {
    const { selectedAlert } = this.state;
    // The default is selected whichever tile was removed, so the selection never rests on an id
    // that is about to go.
    this.selectVariation(defaultIdOf(selectedAlert));
    const others = this.variations.filter(variation => String(variation.id) !== id);
    this.editor.write([selectedAlert, 'variations'], others);
  }

  editName(id: string) {
    this.state.update({ editingName: id, chosenId: id });
  }

  rename(id: string, name: string) {
    // The path takes the selected kind, so `id` must be one of its variations.
    this.editor.write([this.state.selectedAlert, 'variations', id, 'name'], name);
  }

  setCondition(condition: string) {
    const fields = conditionData();
    // Read before the first write, which changes the condition of the selected variation;
    // afterwards the old and new types would look alike.
    const before = fields[this.selectedVariation?.condition ?? ''];
    const field = fields[condition] ?? {};
    this.editor.write([...this.variationPath, 'condition'], condition);
    const operand = field.type === before?.type ? undefined : firstOperand(field);
    // Compared with undefined, because the empty text is a proper start for a text operand and has
    // to replace the old one.
    if (operand !== undefined) this.editor.write([...this.variationPath, 'conditionData'], operand);
  }

  setShowMessage(isShown: boolean) {
    const { selectedAlert } = this.state;
    this.editor.write([selectedAlert, 'showMessage'], isShown);
    // The server reports this one for subscriptions, and would switch the other back.
    if (selectedAlert === 'subs') this.editor.write(['subs', 'showResubMessage'], isShown);
  }
}

/** With the editor it creates the screen's module. */
export const useAlertBoxEditor = (editor?: Editor) => useModule(AlertBoxEditor, editor && [editor]);
