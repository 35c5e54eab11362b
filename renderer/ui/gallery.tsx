/*
 * Draws a page of sample widgets twice, dark on the left and light on the right, as soon as the
 * module is loaded. `Gallery` places two `Widgets`, which differ only in the mode they are given
 * and lay out their samples mostly in titled `Group` rows. The samples run on fixed data, and what
 * can be operated is held in the local state of each half. Nothing is loaded or saved, so a reload
 * brings back the first state.
 */
import "./theme.css"
import { Boxes, FolderPlus, Pencil, Plus, Save, Search, Trash2 } from "lucide-react"
import { type ReactNode, useState } from "react"
import { createRoot } from "react-dom/client"
import { Badge } from "./Badge.tsx"
import { Button } from "./Button.tsx"
import { CheckBox } from "./CheckBox.tsx"
import { DialogFrame } from "./DialogFrame.tsx"
import { EmptyState } from "./EmptyState.tsx"
import { EntityTypeBadge, EntityTypeIcon, entityTypeLooks } from "./EntityTypeIcon.tsx"
import { Field } from "./Field.tsx"
import { IconButton } from "./IconButton.tsx"
import { LongName } from "./LongName.tsx"
import { MenuDivider, MenuItem, MenuSurface } from "./Menu.tsx"
import { Notice } from "./Notice.tsx"
import { ProgressBar } from "./ProgressBar.tsx"
import { SearchInput } from "./SearchInput.tsx"
import { Select } from "./Select.tsx"
import { Spinner } from "./Spinner.tsx"
import { Splitter } from "./Splitter.tsx"
import { Tabs } from "./Tabs.tsx"
import { TextArea } from "./TextArea.tsx"
import { TextInput } from "./TextInput.tsx"
import { ToastStack } from "./ToastStack.tsx"
import { VirtualList } from "./VirtualList.tsx"

/** Every widget in both colour modes side by side, to be judged by eye (`npm run gallery`). */
function Gallery() {
  // Both halves keep their own state: a tab chosen or a dialog opened in one leaves the other as
  // it was. The grid is what scrolls, so the two columns move together and the same widget stays
  // side by side.
  return (
    <div className="grid h-full grid-cols-2 overflow-auto">
      <Widgets mode="dark" />
      <Widgets mode="light" />
    </div>
  )
}

/**
 * The order here is the order on the page. `as const` keeps the literal names, without which
 * `type` would be any string and could not be checked against the props of the badge and the icon.
 * "mixed" is drawn apart from these, as an icon only.
 */
const entityTypes = [
  "class",
  "objectProperty",
  "dataProperty",
  "annotationProperty",
  "datatype",
  "individual",
] as const
/**
 * Made once, outside the component: `VirtualList` runs effects whenever `items` is another array,
 * so building it while drawing would run them at each render. The texts also serve as row keys and
 * so have to differ, which the number sees to, from "Row 1" to "Row 10000".
 */
const rows = Array.from({ length: 10_000 }, (_, index) => `Row ${index + 1}`)

/**
 * `mode` is set on the section both as a class and as `data-mode`, and nothing else in here
 * depends on it. A sample added below therefore appears in both modes without further work.
 */
function Widgets({ mode }: { readonly mode: "dark" | "light" }) {
  // Shared by the two tab bars with the ids tree, list and source, so choosing in one also moves
  // the other. That shows both looks in the same state. No page hangs on the choice.
  const [tab, setTab] = useState<"tree" | "list" | "source">("tree")
  // Kept apart from `tab` because the segments have ids of their own, and the type lets only those
  // two through.
  const [segment, setSegment] = useState<"asserted" | "inferred">("asserted")
  // The search field is controlled: it shows this text and hands back the new one through
  // `setSearch`. Nothing on the page is filtered by it.
  const [search, setSearch] = useState("")
  // Width of the long list in pixels. The splitter reports a new one through `onResize`, with 80
  // and 320 given as its bounds, and the style of the box around the list takes it over. Under
  // "Long names" the same word means something else: there `width` is a class such as "w-80",
  // which hides this one within the callback.
  const [width, setWidth] = useState(160)
  // The dialog is mounted only while this is true. Its fields are not controlled, so whatever was
  // typed is gone when it closes, and it opens empty again.
  const [dialogOpen, setDialogOpen] = useState(false)
  // One flag stands for both sample toasts, which are written out below. The id passed to
  // `onDismiss` is ignored, so dismissing either takes both away, and the button brings them back
  // together.
  const [toasts, setToasts] = useState(false)
  // A `Field` takes a function as its child and passes it the props that the control needs, so
  // these have to be spread onto the control. The list sits in a box of fixed height, since it can
  // scroll only where its height is limited: 10,000 rows of 24 pixels would else ask for 240,000.
  // `static!` keeps the sample menu in the flow of the page, beside the list.
  return (
    <section className={`${mode} flex flex-col gap-5 bg-canvas p-6 text-ink`} data-mode={mode}>
      <Group name="Buttons">
        <Button look="primary" icon={<Plus size={14} />}>
          Create
        </Button>
        <Button icon={<Save size={14} />}>Save</Button>
        <Button look="quiet">Cancel</Button>
        <Button look="danger">Delete</Button>
        <Button look="primary" busy>
          Saving…
        </Button>
        <Button disabled>Disabled</Button>
        <Button size="small">Small</Button>
        <Button size="large" look="primary">
          Large
        </Button>
        <IconButton label="Edit" icon={<Pencil size={15} />} shortcut="F2" />
        <IconButton label="Delete" icon={<Trash2 size={15} />} danger />
        <IconButton label="Pressed" icon={<Search size={15} />} pressed />
      </Group>
      <Group name="Fields">
        <Field label="Name" hint="The IRI is made from it." className="w-52">
          {field => <TextInput {...field} placeholder="RedWine" />}
        </Field>
        <Field label="IRI" error="An entity with this IRI already exists." className="w-52">
          {field => <TextInput {...field} mono defaultValue="http://example.org/wine#Red" />}
        </Field>
        <Field label="Format" className="w-36">
          {field => (
            <Select {...field}>
              <option>Turtle</option>
              <option>RDF/XML</option>
            </Select>
          )}
        </Field>
        <SearchInput placeholder="Search classes..." value={search} onChange={setSearch} className="w-52" />
        <Select isQuiet aria-label="Depth" className="w-22">
          <option>Depth 5</option>
        </Select>
        <Field label="Expression" className="w-64">
          {field => <TextArea {...field} mono rows={2} defaultValue="hasColor value Red" />}
        </Field>
        <div className="flex flex-col gap-1">
          <CheckBox label="Confirm before delete" defaultChecked />
          <CheckBox label="Search annotations" hint="Slower in large ontologies" />
          <CheckBox label="Disabled" disabled />
        </div>
      </Group>
      <Group name="Tabs">
        <Tabs
          label="Pages"
          look="pages"
          tabs={[
            { id: "tree", label: "Tree" },
            { id: "list", label: "List" },
            { id: "source", label: "Source" },
          ]}
          selected={tab}
          onSelect={setTab}
          className="w-full"
        />
        <Tabs
          label="View"
          tabs={[
            { id: "tree", label: "Tree" },
            { id: "list", label: "List" },
            { id: "source", label: "Source" },
          ]}
          selected={tab}
          onSelect={setTab}
          className="w-full"
        />
        <Badge tone="warning" isOutlined>
          Inferred
        </Badge>
        <Tabs
          label="Hierarchy"
          look="segments"
          tabs={[
            { id: "asserted", label: "Asserted" },
            { id: "inferred", label: "Inferred" },
          ]}
          selected={segment}
          onSelect={setSegment}
        />
        {(["neutral", "accent", "success", "warning", "error", "info"] as const).map(tone => (
          <Badge key={tone} tone={tone}>
            {tone} 12
          </Badge>
        ))}
      </Group>
      <Group name="Kinds of entities">
        {entityTypes.map(type => (
          <span key={type} className="flex items-center gap-1.5">
            <EntityTypeBadge type={type} />
            <EntityTypeIcon type={type} />
            {entityTypeLooks[type].name}
          </span>
        ))}
        <EntityTypeIcon type="mixed" />
        <span className="flex items-center gap-1.5">
          <EntityTypeBadge type="class" isDefined /> defined
        </span>
        <span className="flex items-center gap-1.5">
          <EntityTypeBadge type="class" isRepeated /> below several parents
        </span>
        <span className="flex items-center gap-1.5">
          <EntityTypeBadge type="class" isDefined isRepeated /> both
        </span>
        <EntityTypeBadge type="class" isLarge />
      </Group>
      <Group name="Long names">
        {["w-80", "w-52", "w-36"].map(width => (
          <span key={width} className={`flex ${width}`}>
            <LongName text="Seascape painting of the Dutch Golden Age with warships" searched="warsh" />
          </span>
        ))}
      </Group>
      <Group name="Inks">
        <span>ink</span>
        <span className="text-muted">muted</span>
        <span className="text-faint">faint</span>
        {(["text-lg", "text-base", "text-sm", "text-xs"] as const).map(size => (
          <span key={size} className={size}>
            {size}
          </span>
        ))}
      </Group>
      <Group name="Progress">
        <Spinner label="Loading" />
        <ProgressBar label="Import" percent={42} className="w-40" />
        <ProgressBar label="Import" className="w-40" />
      </Group>
      <Notice tone="error" title="The file was not saved" actions={<Button size="small">Retry</Button>}>
        The disk is full. Your changes are kept; free some space and try again.
      </Notice>
      <Notice tone="warning">Two classes are unsatisfiable.</Notice>
      <div className="flex gap-4">
        <MenuSurface className="static!">
          <MenuItem icon={<Plus size={14} />} shortcut="Ctrl+E">
            Add subclass
          </MenuItem>
          <MenuItem checked>Show labels</MenuItem>
          <MenuItem disabled>Undo</MenuItem>
          <MenuDivider />
          <MenuItem danger icon={<Trash2 size={14} />}>
            Delete
          </MenuItem>
        </MenuSurface>
        <div className="flex h-44 flex-1 overflow-hidden rounded border border-line bg-surface">
          <div style={{ width }} className="flex min-h-0 shrink-0">
            <VirtualList
              items={rows}
              rowHeight={24}
              itemKey={row => row}
              renderItem={row => <div className="truncate px-2 leading-6 hover:bg-hover">{row}</div>}
            />
          </div>
          <Splitter label="Width of the list" size={width} min={80} max={320} onResize={setWidth} />
          <EmptyState icon={<Boxes size={28} />} title="No classes yet" className="flex-1">
            Create the first one.
          </EmptyState>
        </div>
      </div>
      <Group name="Layers">
        <Button onClick={() => setDialogOpen(true)}>Open a dialog</Button>
        <Button onClick={() => setToasts(!toasts)}>Toasts</Button>
      </Group>
      {dialogOpen && (
        <DialogFrame
          title="New project"
          subtitle="Projects hold your ontology files."
          icon={<FolderPlus size={18} className="text-accent" />}
          onClose={() => setDialogOpen(false)}
          footer={
            <>
              <Button onClick={() => setDialogOpen(false)}>Cancel</Button>
              <Button look="primary">Create</Button>
            </>
          }
        >
          <Field label="Name" required>
            {field => <TextInput {...field} />}
          </Field>
          <Field label="Description">{field => <TextArea {...field} />}</Field>
        </DialogFrame>
      )}
      {toasts && (
        <ToastStack
          toasts={[
            { id: "1", tone: "success", title: "Export Complete", message: "wine.ttl was saved." },
            { id: "2", tone: "error", title: "Import Failed", message: "Line 12, column 4: “.” expected." },
          ]}
          onDismiss={() => setToasts(false)}
        />
      )}
    </section>
  )
}

function Group({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  // Samples wrap onto further lines when the half is narrow. `items-start` keeps small ones at
  // their own height next to tall ones, where a flex row would stretch them by default.
  return (
    <div>
      <h3 className="mb-2 text-xs font-medium tracking-wide text-faint uppercase">{name}</h3>
      <div className="flex flex-wrap items-start gap-3">{children}</div>
    </div>
  )
}

const root = document.getElementById("root")
// `createRoot` throws when it is given null, so a page without the element stays empty instead.
if (root) createRoot(root).render(<Gallery />)
