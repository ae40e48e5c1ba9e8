#nullable enable
using System.Linq;
using Game.Box;
using Game.Chest;
using Game.ChestSlots;
using Game.Hand;
using Game.Ring;
using Game.Tool;
using Game.Wall;
using Kvx.Unity.Core;
using static Check;

/// <summary>Records that say on which shelf the row above them stands, and the ways to that row.</summary>
static class Tests
{
    static void Main() => Deployed.Run(async (kvx, session) =>
    {
        var chests = await ChestBinderCollection.CreateFromChestInventoryModelMasterDataAsync(kvx, session);
        var oak = ChestSlotsBinder.ChestRowFromHandle(chests.Single().GetOwnedScopeHandle("game", "masterData", "md_Chests")!);
        var slots = DefaultChestSlotsBinderFactory.Instance.CreateCollection(kvx, session, new[] { oak }, oak.Key);
        await slots.MountFromChestItemModelMasterDataAsync();
        Equal("oak.left Left 3", string.Join(", ", slots.Select(slot => $"{slot.Id} {slot.Title} {chests[0].Shelf}")), "an element, and what it says of its host");

        var walls = await WallBinderCollection.CreateFromWallInventoryModelMasterDataAsync(kvx, session);
        foreach (var wall in walls)
        {
            var row = ToolBinder.WallRowFromHandle(wall.GetOwnedScopeHandle("game", "masterData", "md_Walls")!);
            var saw = await ToolBinder.CreateScopedAsync((ToolId)"saw", kvx, session, new[] { row }, row.Key);
            Equal("Saw", saw.Title, "a tool on each wall");
        }
        Equal("1 2", string.Join(" ", walls.Where(wall => wall.Shelf != null).Select(wall => wall.Shelf)), "each of which it says something else of");

        var hands = await HandBinderCollection.CreateFromHandInventoryModelMasterDataAsync(kvx, session);
        var right = RingBinder.HandRowFromHandle(hands.Single().GetOwnedScopeHandle("game", "masterData", "md_Hands")!);
        var gold = await RingBinder.CreateScopedAsync((RingId)"gold", kvx, session, new[] { right }, right.Key);
        Equal("Gold 4", $"{gold.Title} {hands[0].Shelf}", "a ring that its hand names");
        var iron = await RingBinder.CreateScopedAsync((RingId)"iron", kvx, session, new[] { right }, right.Key);
        Equal(" 4", $"{iron.Title} {hands[0].Shelf}", "a ring that it does not have");

        // Nobody could select the box outside, if that needed a box outside too: what is said of it is not read.
        var boxes = await BoxBinderCollection.CreateFromBoxInventoryModelMasterDataAsync(kvx, session);
        var small = await BoxBinder.CreateAsync((BoxId)"small", (BoxId)"big", kvx, session);
        Equal("big small, Small ", $"{string.Join(" ", boxes.Select(box => box.Id))}, {small.Title} {small.Shelf}", "boxes in boxes");
        Equal("warning: RingBinder: there is no row 'iron'.", Log(), "the console");
        await RandomChanges.Try(kvx, session);
    });
}
