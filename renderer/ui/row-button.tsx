import { Button, type ButtonProps, icon_button_classes } from './button.tsx';

/** An icon button among a row's actions. Pressing it does not select the row. */
export function RowButton({
  destructive,
  detached,
  onPress,
  ...props
}: ButtonProps & { destructive?: boolean; detached?: boolean; onPress: () => void }) {
  return (
    <Button
      {...props}
      variant="icon"
      className={icon_button_classes({ row: true, row_hit: true, destructive, detached })}
      onClick={(event) => {
        event.stopPropagation();
        onPress();
      }}
    />
  );
}
